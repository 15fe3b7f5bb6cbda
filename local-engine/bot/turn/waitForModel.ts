import { phrase } from '../../base/words/language';
import { mayWait, noteWaiting } from '../../homes/routines/waitingRun';
import { isBusy, whenToAskAgain } from '../../reach/models/askAgain';
import type { Turn } from './turn';

/** How many seconds a person waits for a busy server: without a backup, and with one. */
export const PATIENCE = { alone: 75, withBackup: 10 };

/** Where nobody waits the pauses grow from a minute to ten. */
const longPause = (count: number): number => Math.min(600, 60 * 2 ** count);

/** Waits for a busy model, each time a little longer. */
export class WaitForModel {
  private tries = 0;
  private long = 0;
  private left: number;

  constructor(
    private readonly turn: Turn,
    private readonly patience: number,
    /** Nobody waits for the answer, and no backup is left. */
    private readonly isPatient: boolean,
  ) {
    this.left = patience;
  }

  /** Waits until the same request may well succeed. Gives false when that would take too long. */
  async pause(error: unknown): Promise<boolean> {
    this.tries += 1;
    const seconds = whenToAskAgain(error, this.tries);
    if (seconds === null) return false;
    const isShort = seconds <= this.left;
    if (!isShort && !(this.isPatient && isBusy(error) && this.mayWait())) return false;
    // Noted before, so that the run goes on also after a restart.
    if (this.isPatient) noteWaiting(this.turn.w, this.turn.threadId, true);
    if (isShort) await this.waitShortly(seconds);
    else await this.waitLong(seconds);
    return true;
  }

  /** The model has answered: the next request may wait as long as this one. */
  end(): void {
    [this.tries, this.long, this.left] = [0, 0, this.patience];
    if (this.isPatient) noteWaiting(this.turn.w, this.turn.threadId, false);
  }

  private mayWait(): boolean {
    return mayWait(this.turn.w, this.turn.threadId);
  }

  private async waitShortly(seconds: number): Promise<void> {
    this.left -= seconds;
    const text = 'The model is busy. I ask it again in {seconds} seconds.';
    await this.show(phrase(this.turn.w, text, { seconds }), seconds);
  }

  /** Others may work meanwhile. */
  private async waitLong(wished: number): Promise<void> {
    const { turn } = this;
    const { places } = turn.w.turns;
    const seconds = Math.max(wished, longPause(this.long));
    this.long += 1;
    const text = 'The model is busy. I ask it again in {minutes} minutes.';
    places.leave(turn);
    await this.show(phrase(turn.w, text, { minutes: Math.ceil(seconds / 60) }), seconds);
    await places.take(turn);
  }

  private show(text: string, seconds: number): Promise<void> {
    return this.turn.steps.wait('wait_for_model', text, seconds * 1000);
  }
}
