/** The requests of one invitation that run at this moment, each with the most that it may cost. */
export class Running {
  private readonly most = new Map<string, number>();
  private wake: () => void = () => {};
  private changed = this.change();

  get sum(): number {
    return [...this.most.values()].reduce((sum, one) => sum + one, 0);
  }

  /** When another one has ended. */
  next(): Promise<void> {
    return this.changed;
  }

  begin(id: string, most: number): void {
    this.most.set(id, most);
  }

  end(id: string): void {
    if (!this.most.delete(id)) return;
    this.wake();
    this.changed = this.change();
  }

  private change(): Promise<void> {
    return new Promise((resolve) => {
      this.wake = resolve;
    });
  }
}

const known = new Map<string, Running>();

export function runningOf(inviteId: string): Running {
  const running = known.get(inviteId) ?? new Running();
  known.set(inviteId, running);
  return running;
}
