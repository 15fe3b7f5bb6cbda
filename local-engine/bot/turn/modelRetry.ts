import { translate } from '../../base/texts/language';
import { isServerBusy, secondsUntilRetry } from '../../integrations/models/retry';
import { announceWait } from '../../workspaces/routines/postReminder';
import {
  canKeepWaitingForModel,
  setWaitingForModel,
} from '../../workspaces/routines/runWaitingForModel';
import { readBranch } from '../../workspaces/threads/threadContext';
import type { Turn } from './turn';

/** How long a user waits for a busy server: without and with a fallback model. */
export const MAX_WAIT_SECONDS = { alone: 75, withBackup: 10 };

/** In seconds. Without a waiting user, the pauses grow from one minute to ten. */
const getLongPause = (count: number): number => Math.min(600, 60 * 2 ** count);

/** Repeats requests to a busy model with growing pauses. */
export class ModelRetry {
  private tries = 0;
  private longWaits = 0;
  private secondsLeft: number;

  constructor(
    private readonly turn: Turn,
    private readonly maxWait: number,
    /** No user waits for the answer, and there is no fallback model left. */
    private readonly canWaitLong: boolean,
  ) {
    this.secondsLeft = maxWait;
  }

  /**
   * Waits before the next attempt. Returns false if the error is permanent or the wait would be
   * too long.
   */
  async waitToRetry(error: unknown): Promise<boolean> {
    this.tries += 1;
    const seconds = secondsUntilRetry(error, this.tries);
    if (seconds === null) return false;
    const isShort = seconds <= this.secondsLeft;
    if (!isShort && !(this.canWaitLong && isServerBusy(error) && this.mayWait())) return false;
    // Stored before the wait, so that the run continues after a restart.
    if (this.canWaitLong) setWaitingForModel(this.turn.w, this.turn.threadId, true);
    if (isShort) await this.waitBriefly(seconds);
    else await this.waitLong(seconds);
    return true;
  }

  /** Resets the waiting time after a successful response. */
  reset(): void {
    [this.tries, this.longWaits, this.secondsLeft] = [0, 0, this.maxWait];
    if (this.canWaitLong) setWaitingForModel(this.turn.w, this.turn.threadId, false);
  }

  private mayWait(): boolean {
    return canKeepWaitingForModel(this.turn.w, this.turn.threadId);
  }

  private async waitBriefly(seconds: number): Promise<void> {
    this.secondsLeft -= seconds;
    const text = "The model is busy. I'll ask it again in {seconds} seconds.";
    await this.show(translate(this.turn.w, text, { seconds }), seconds);
  }

  /** The turn releases its slot during a long wait, so that other turns can run. */
  private async waitLong(requested: number): Promise<void> {
    const { turn } = this;
    const { slots } = turn.w.turns;
    const seconds = Math.max(requested, getLongPause(this.longWaits));
    this.longWaits += 1;
    announceWait(turn.w, turn.threadId, readBranch(turn.w, turn.threadId)[0]?.text ?? '');
    const text = "The model is busy. I'll ask it again in {minutes} minutes.";
    slots.release(turn);
    await this.show(translate(turn.w, text, { minutes: Math.ceil(seconds / 60) }), seconds);
    await slots.acquire(turn);
  }

  private show(text: string, seconds: number): Promise<void> {
    return this.turn.steps.wait('wait_for_model', text, seconds * 1000);
  }
}
