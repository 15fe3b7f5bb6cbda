/** Each may fill its share of the memory. */
const AT_ONCE = 2;

interface Waiting {
  accountId: string;
  begin: () => void;
}

/** Lets a few work at a time. The accounts take turns, and one that has nothing at work need not wait
 * while another one takes all places. */
export class FairQueue {
  private readonly working = new Map<string, number>();
  private readonly lastTurns = new Map<string, number>();
  private turns = 0;
  private waiting: Waiting[] = [];

  async run<Result>(accountId: string, work: () => Promise<Result>): Promise<Result> {
    await new Promise<void>((begin) => {
      this.waiting.push({ accountId, begin });
      this.beginNext();
    });
    try {
      return await work();
    } finally {
      this.note(accountId, -1);
      this.beginNext();
    }
  }

  private atWork(accountId: string): number {
    return this.working.get(accountId) ?? 0;
  }

  private note(accountId: string, change: number): void {
    const count = this.atWork(accountId) + change;
    if (count > 0) this.working.set(accountId, count);
    else this.working.delete(accountId);
  }

  /** Whoever has the fewest at work comes first, and among them whoever had no turn for longest. */
  private beginNext(): void {
    const lastTurnOf = ({ accountId }: Waiting) => this.lastTurns.get(accountId) ?? 0;
    const [next] = this.waiting.toSorted(
      (one, other) =>
        this.atWork(one.accountId) - this.atWork(other.accountId) ||
        lastTurnOf(one) - lastTurnOf(other),
    );
    if (!next || !this.hasPlaceFor(next.accountId)) return;
    this.waiting = this.waiting.filter((one) => one !== next);
    this.turns += 1;
    this.lastTurns.set(next.accountId, this.turns);
    this.note(next.accountId, 1);
    next.begin();
  }

  private hasPlaceFor(accountId: string): boolean {
    const counts = [...this.working.values()];
    const all = counts.reduce((sum, count) => sum + count, 0);
    const isTakenByOne = all === AT_ONCE && counts.length === 1;
    return all < AT_ONCE || (isTakenByOne && this.atWork(accountId) === 0);
  }
}
