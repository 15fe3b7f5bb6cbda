import type { RelayStep } from '../../../engine/endpoints/live';

export interface RelayEvent {
  type: string;
  text?: string;
}

const MAX_BATCH_SIZE = 20;
const RETRY_DELAY_MS = 1000;
/** The engine, too, passes no more phrases than this to the bot at once. */
const MAX_PHRASES = 10;

export const delay = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms));

/** Sends the events of a call to the engine, in order and exactly once. */
export class RelayEventQueue {
  private readonly pending: RelayEvent[] = [];
  /** Phrases that the engine has received, but that no delegation has passed to the bot yet. */
  private waitingPhrases: string[] = [];
  private deliveredCount = 0;
  private isDelivering = false;
  private isClosed = false;

  constructor(
    private readonly post: (batch: { events: RelayEvent[]; from: number }) => Promise<RelayStep>,
    private readonly onResponse: (answer: RelayStep) => void,
  ) {}

  add(event: RelayEvent): void {
    this.pending.push(event);
    if (!this.isDelivering) void this.deliver();
  }

  close(): void {
    this.isClosed = true;
  }

  /** Returns what the user has said and the bot has not received. */
  getUnsentPhrases(): string[] {
    const phrases = [...this.waitingPhrases, ...this.pending.map(({ text = '' }) => text)];
    return phrases.filter(Boolean).slice(-MAX_PHRASES);
  }

  private noteDelivery(events: RelayEvent[]): void {
    for (const { type, text } of events) {
      if (type === 'delegate') this.waitingPhrases = [];
      else if (text) this.waitingPhrases.push(text);
    }
  }

  private async deliver(): Promise<void> {
    this.isDelivering = true;
    // Collects events of the same moment into one batch.
    await Promise.resolve();
    while (this.pending.length > 0 && !this.isClosed) {
      const events = this.pending.slice(0, MAX_BATCH_SIZE);
      const response = await this.postWithRetry({ events, from: this.deliveredCount });
      if (!response) break;
      // The engine takes no events of a call that it does not know.
      if (!response.reason) {
        this.deliveredCount += events.length;
        this.pending.splice(0, events.length);
        this.noteDelivery(events);
      }
      this.onResponse(response);
    }
    this.isDelivering = false;
  }

  /**
   * A retry may repeat a batch that the engine has already received. The engine recognises it by
   * its start position.
   */
  private async postWithRetry(batch: { events: RelayEvent[]; from: number }) {
    while (!this.isClosed) {
      try {
        return await this.post(batch);
      } catch {
        await delay(RETRY_DELAY_MS);
      }
    }
    return null;
  }
}
