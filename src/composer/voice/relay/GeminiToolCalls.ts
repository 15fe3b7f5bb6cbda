import type { RawRecord } from '../../../engine/records/coerce';

/** The user's request counts as complete after a silence of this length. */
export const QUIET_MS = 400;
const MAX_HOLD_MS = 2000;

/**
 * Manages the tool calls of the agent. Each call is held back until the user's phrase is
 * complete. The service can cancel a call, or lose it when the session is resumed.
 */
export class GeminiToolCalls {
  private heldCalls: RawRecord[] = [];
  private recentIds = new Set<unknown>();
  private readonly staleIds = new Set<unknown>();
  private readonly cancelledIds = new Set<unknown>();
  private quietTimer: ReturnType<typeof setTimeout> | undefined;
  private limitTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly release: (calls: RawRecord[]) => void) {}

  get isHolding(): boolean {
    return this.heldCalls.length > 0;
  }

  /** `hasUserSpoken`: the user has said something that these calls may belong to. */
  hold(calls: readonly RawRecord[], hasUserSpoken: boolean): void {
    for (const { id } of calls) this.recentIds.add(id);
    this.heldCalls.push(...calls);
    this.limitTimer ??= setTimeout(this.releaseCalls, MAX_HOLD_MS);
    if (hasUserSpoken) this.waitForQuiet();
  }

  waitForQuiet(): void {
    if (!this.isHolding) return;
    clearTimeout(this.quietTimer);
    this.quietTimer = setTimeout(this.releaseCalls, QUIET_MS);
  }

  cancel(ids: readonly unknown[]): void {
    for (const id of ids) {
      this.cancelledIds.add(id);
      this.recentIds.delete(id);
    }
    this.heldCalls = this.heldCalls.filter(({ id }) => !this.cancelledIds.has(id));
    if (!this.isHolding) this.stop();
  }

  isCancelled = (id: unknown): boolean => this.cancelledIds.has(id);

  /**
   * Called when the service has saved the session. The saved state includes all tool calls that
   * it has sent so far, so none of them can be lost.
   */
  onResumable(): void {
    this.recentIds = new Set();
  }

  /**
   * Called when the service has resumed the session from its last saved state. It does not know
   * the tool calls that it sent after that.
   */
  onResumed(): void {
    for (const id of this.recentIds) this.staleIds.add(id);
    this.recentIds = new Set();
  }

  isStale = (id: unknown): boolean => this.staleIds.has(id);

  stop(): void {
    clearTimeout(this.quietTimer);
    clearTimeout(this.limitTimer);
    this.limitTimer = undefined;
  }

  private readonly releaseCalls = () => {
    const { heldCalls } = this;
    this.heldCalls = [];
    this.stop();
    this.release(heldCalls);
  };
}
