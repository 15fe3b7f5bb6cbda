import { anySignal } from '../../base/anySignal';

/** Ends a bot's step because a person has taken the browser. */
export class TakenOver extends Error {}

/** Has control for a person whose window does not show the browser yet. */
const NO_WINDOW = 'no window';
/** A browser that sleeps has to start first. */
const WINDOW_COMES_WITHIN = 2 * 60_000;

/** Who has the browser in hand: one person, or the bot for one step at a time. */
export class Control {
  private holder: string | null = null;
  private step: AbortController | null = null;
  private waiting: (() => void)[] = [];
  private coming?: NodeJS.Timeout;
  /** How often a person has had it. A bot that looked before must look again. */
  times = 0;

  constructor(
    private readonly isHere: (id: string) => boolean,
    private readonly whenChanged: () => void,
  ) {}

  /** Gives it to a person, unless another one is there who has it. The bot's step ends at once. */
  take(id: string): boolean {
    if (this.holder === id) return true;
    if (this.holder !== null && this.isHere(this.holder)) return false;
    this.holder = id;
    this.times += 1;
    this.step?.abort(new TakenOver());
    this.whenChanged();
    return true;
  }

  /** Gives it back for one person, or for whoever has it. */
  release(id = this.holder): void {
    if (this.holder === null || this.holder !== id) return;
    this.holder = null;
    this.whenChanged();
    this.wake();
  }

  /** Gives it to a person who is about to open a window of it. */
  takeAhead(): boolean {
    if (!this.take(NO_WINDOW)) return false;
    clearTimeout(this.coming);
    this.coming = setTimeout(() => this.release(NO_WINDOW), WINDOW_COMES_WITHIN).unref();
    return true;
  }

  /** The first window that comes belongs to whoever has taken it ahead. */
  welcome(id: string): void {
    if (this.holder === NO_WINDOW) this.holder = id;
  }

  get isHeld(): boolean {
    return this.holder !== null;
  }

  /** Whether a bot is in the middle of a step. */
  get isLent(): boolean {
    return this.step !== null;
  }

  /** How it looks to one person. Somebody whose window is gone does not keep the others out. */
  describe(id: string) {
    const owned = this.holder === id;
    const held = owned || (this.holder !== null && this.isHere(this.holder));
    // Nothing is sent while the bot still lets go.
    return { held, owned, controlling: owned && this.step === null };
  }

  /** Waits until nobody has the browser, and gives it to the bot for one step. */
  async lend<Result>(
    { signal, whenHeld }: { signal: AbortSignal; whenHeld: () => void },
    work: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    if (this.isHeld) whenHeld();
    while (this.isHeld || this.step) {
      await new Promise<void>((resolve) => {
        this.waiting.push(resolve);
        signal.addEventListener('abort', () => resolve(), { once: true });
      });
      signal.throwIfAborted();
    }
    const step = new AbortController();
    this.step = step;
    try {
      return await work(anySignal(signal, step.signal));
    } catch (error) {
      throw step.signal.aborted ? step.signal.reason : error;
    } finally {
      this.step = null;
      if (this.isHeld) this.whenChanged();
      this.wake();
    }
  }

  private wake(): void {
    for (const go of this.waiting.splice(0)) go();
  }
}
