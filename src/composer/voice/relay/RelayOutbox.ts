import type { RelayStep } from '../../../engine/endpoints/live';

const MOST_AT_ONCE = 20;
const PAUSE_MS = 1000;

export const wait = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms));

/** What has happened in the call, on its way to the engine: in order, and each event counted once. */
export class RelayOutbox {
  private waiting: object[] = [];
  private delivered = 0;
  private isDelivering = false;
  private isClosed = false;

  constructor(
    private readonly post: (batch: { events: object[]; from: number }) => Promise<RelayStep>,
    private readonly onAnswer: (answer: RelayStep) => void,
  ) {}

  add(event: object): void {
    this.waiting.push(event);
    if (!this.isDelivering) void this.deliver();
  }

  close(): void {
    this.isClosed = true;
  }

  private async deliver(): Promise<void> {
    this.isDelivering = true;
    // Events of the same moment travel together.
    await Promise.resolve();
    while (this.waiting.length > 0 && !this.isClosed) {
      const events = this.waiting.slice(0, MOST_AT_ONCE);
      const answer = await this.postUntilTaken({ events, from: this.delivered });
      if (!answer) break;
      this.delivered += events.length;
      this.waiting.splice(0, events.length);
      this.onAnswer(answer);
    }
    this.isDelivering = false;
  }

  /** The engine may have taken a batch whose answer got lost; it knows it again by its number. */
  private async postUntilTaken(batch: { events: object[]; from: number }) {
    while (!this.isClosed) {
      try {
        return await this.post(batch);
      } catch {
        await wait(PAUSE_MS);
      }
    }
    return null;
  }
}
