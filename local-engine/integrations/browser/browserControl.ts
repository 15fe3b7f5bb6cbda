import { anySignal } from '../../base/anySignal';

/** Aborts a bot's step because a person has taken control. */
export class TakeoverError extends Error {}

/** Holder id while a person has control but no window shows the browser yet. */
const RESERVED = 'no window';
/** Long enough for a sleeping browser to start. */
const RESERVATION_MS = 2 * 60_000;

/** Decides who controls the browser: one person, or a bot for one step at a time. */
export class BrowserControl {
  private holder: string | null = null;
  private step: AbortController | null = null;
  private waitingSteps: (() => void)[] = [];
  private reservationTimer?: NodeJS.Timeout;
  /** How often people have taken control. After each takeover a bot must read the page again. */
  takeoverCount = 0;

  constructor(
    private readonly isConnected: (id: string) => boolean,
    private readonly onChange: () => void,
  ) {}

  /**
   * Gives control to a person and aborts the bot's current step. Returns false if another
   * connected person has control.
   */
  take(id: string): boolean {
    if (this.holder === id) return true;
    if (this.holder !== null && this.isConnected(this.holder)) return false;
    this.holder = id;
    this.takeoverCount += 1;
    this.step?.abort(new TakeoverError());
    this.onChange();
    return true;
  }

  /** Ends the control of this person, or of the current holder if no id is given. */
  release(id = this.holder): void {
    if (this.holder === null || this.holder !== id) return;
    this.holder = null;
    this.onChange();
    this.resumeWaiting();
  }

  /** Gives control to a person whose window is about to connect. */
  reserve(): boolean {
    if (!this.take(RESERVED)) return false;
    clearTimeout(this.reservationTimer);
    this.reservationTimer = setTimeout(() => this.release(RESERVED), RESERVATION_MS).unref();
    return true;
  }

  claimReservation(id: string): void {
    if (this.holder === RESERVED) this.holder = id;
  }

  get isHeld(): boolean {
    return this.holder !== null;
  }

  get isBotActive(): boolean {
    return this.step !== null;
  }

  /** Describes the control for one viewer. A disconnected holder does not block other people. */
  describe(id: string) {
    const owned = this.holder === id;
    const held = owned || (this.holder !== null && this.isConnected(this.holder));
    // A person's input is accepted only after the aborted bot step has ended.
    return { held, owned, controlling: owned && this.step === null };
  }

  async runBotStep<Result>(
    { signal, whenHeld }: { signal: AbortSignal; whenHeld: () => void },
    work: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    if (this.isHeld) whenHeld();
    while (this.isHeld || this.step) {
      await new Promise<void>((resolve) => {
        this.waitingSteps.push(resolve);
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
      if (this.isHeld) this.onChange();
      this.resumeWaiting();
    }
  }

  private resumeWaiting(): void {
    for (const resume of this.waitingSteps.splice(0)) resume();
  }
}
