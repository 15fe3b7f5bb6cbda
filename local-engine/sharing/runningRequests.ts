/** The running model requests of one invite, each with the highest cost that it may cause. */
export class RunningRequests {
  private readonly maxCosts = new Map<string, number>();
  private resolveChange: () => void = () => {};
  private nextChange = this.createChange();

  get sum(): number {
    return [...this.maxCosts.values()].reduce((sum, one) => sum + one, 0);
  }

  waitForEnd(): Promise<void> {
    return this.nextChange;
  }

  begin(id: string, maxCost: number): void {
    this.maxCosts.set(id, maxCost);
  }

  end(id: string): void {
    if (!this.maxCosts.delete(id)) return;
    this.resolveChange();
    this.nextChange = this.createChange();
  }

  private createChange(): Promise<void> {
    return new Promise((resolve) => {
      this.resolveChange = resolve;
    });
  }
}

const requestsByInvite = new Map<string, RunningRequests>();

export function getRunningRequests(inviteId: string): RunningRequests {
  const running = requestsByInvite.get(inviteId) ?? new RunningRequests();
  requestsByInvite.set(inviteId, running);
  return running;
}
