interface QueuedJob {
  accountId: string;
  begin: () => void;
}

/**
 * Runs a few jobs at a time. The accounts take turns, and an account without a running job gets
 * an extra slot when another account uses all of them.
 */
export class FairQueue {
  private readonly runningCounts = new Map<string, number>();
  private readonly lastTurns = new Map<string, number>();
  private turns = 0;
  private waiting: QueuedJob[] = [];

  /** Every job may use a lot of memory, so only a few run at the same time. */
  constructor(private readonly maxRunning = 2) {}

  async run<Result>(accountId: string, work: () => Promise<Result>): Promise<Result> {
    await new Promise<void>((begin) => {
      this.waiting.push({ accountId, begin });
      this.startNext();
    });
    try {
      return await work();
    } finally {
      this.changeCount(accountId, -1);
      this.startNext();
    }
  }

  private countRunning(accountId: string): number {
    return this.runningCounts.get(accountId) ?? 0;
  }

  private changeCount(accountId: string, change: number): void {
    const count = this.countRunning(accountId) + change;
    if (count > 0) this.runningCounts.set(accountId, count);
    else this.runningCounts.delete(accountId);
  }

  /**
   * Chooses the account with the fewest running jobs, and among equals the one whose last turn is
   * longest ago.
   */
  private startNext(): void {
    const lastTurnOf = ({ accountId }: QueuedJob) => this.lastTurns.get(accountId) ?? 0;
    const [next] = this.waiting.toSorted(
      (one, other) =>
        this.countRunning(one.accountId) - this.countRunning(other.accountId) ||
        lastTurnOf(one) - lastTurnOf(other),
    );
    if (!next || !this.hasSlotFor(next.accountId)) return;
    this.waiting = this.waiting.filter((one) => one !== next);
    this.turns += 1;
    this.lastTurns.set(next.accountId, this.turns);
    this.changeCount(next.accountId, 1);
    next.begin();
  }

  private hasSlotFor(accountId: string): boolean {
    const counts = [...this.runningCounts.values()];
    const all = counts.reduce((sum, count) => sum + count, 0);
    const isFilledByOne = all === this.maxRunning && counts.length === 1;
    return all < this.maxRunning || (isFilledByOne && this.countRunning(accountId) === 0);
  }
}
