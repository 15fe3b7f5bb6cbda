import type { RawRecord } from '../../../engine/records/coerce';

/** How long nothing more may come from the user before their request counts as whole. */
export const QUIET_MS = 400;
const LONGEST_HOLD_MS = 2000;

/**
 * The agent's tool calls. Each is kept back until the whole phrase has been heard that it is about,
 * and may be withdrawn, or forgotten by the service, before it has its answer.
 */
export class GeminiToolCalls {
  private held: RawRecord[] = [];
  private recent = new Set<unknown>();
  private readonly stale = new Set<unknown>();
  private readonly cancelled = new Set<unknown>();
  private quiet: ReturnType<typeof setTimeout> | undefined;
  private limit: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly release: (calls: RawRecord[]) => void) {}

  get isHolding(): boolean {
    return this.held.length > 0;
  }

  /** `isTalking`: the user has said something that these calls may belong to. */
  hold(calls: readonly RawRecord[], isTalking: boolean): void {
    for (const { id } of calls) this.recent.add(id);
    this.held.push(...calls);
    this.limit ??= setTimeout(this.letGo, LONGEST_HOLD_MS);
    if (isTalking) this.waitForQuiet();
  }

  waitForQuiet(): void {
    if (!this.isHolding) return;
    clearTimeout(this.quiet);
    this.quiet = setTimeout(this.letGo, QUIET_MS);
  }

  cancel(ids: readonly unknown[]): void {
    for (const id of ids) {
      this.cancelled.add(id);
      this.recent.delete(id);
    }
    this.held = this.held.filter(({ id }) => !this.cancelled.has(id));
    if (!this.isHolding) this.stop();
  }

  isCancelled = (id: unknown): boolean => this.cancelled.has(id);

  /** From now on the service could go on with all calls that it has sent. */
  noteResumable(): void {
    this.recent = new Set();
  }

  /** The service goes on from an earlier point, and does not know what came after it. */
  noteResumed(): void {
    for (const id of this.recent) this.stale.add(id);
    this.recent = new Set();
  }

  isForgotten = (id: unknown): boolean => this.stale.has(id);

  stop(): void {
    clearTimeout(this.quiet);
    clearTimeout(this.limit);
    this.limit = undefined;
  }

  private readonly letGo = () => {
    const { held } = this;
    this.held = [];
    this.stop();
    this.release(held);
  };
}
