import type { RelayStep } from '../../../engine/endpoints/live';

const MAX_BATCH_SIZE = 20;
const RETRY_DELAY_MS = 1000;

export const delay = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms));

/** Sends the events of a call to the engine, in order and exactly once. */
export class RelayEventQueue {
  private pending: object[] = [];
  private deliveredCount = 0;
  private isDelivering = false;
  private isClosed = false;

  constructor(
    private readonly post: (batch: { events: object[]; from: number }) => Promise<RelayStep>,
    private readonly onResponse: (answer: RelayStep) => void,
  ) {}

  add(event: object): void {
    this.pending.push(event);
    if (!this.isDelivering) void this.deliver();
  }

  close(): void {
    this.isClosed = true;
  }

  private async deliver(): Promise<void> {
    this.isDelivering = true;
    // Collects events of the same moment into one batch.
    await Promise.resolve();
    while (this.pending.length > 0 && !this.isClosed) {
      const events = this.pending.slice(0, MAX_BATCH_SIZE);
      const response = await this.postWithRetry({ events, from: this.deliveredCount });
      if (!response) break;
      this.deliveredCount += events.length;
      this.pending.splice(0, events.length);
      this.onResponse(response);
    }
    this.isDelivering = false;
  }

  /**
   * A retry may repeat a batch that the engine has already received. The engine recognises it by
   * its start position.
   */
  private async postWithRetry(batch: { events: object[]; from: number }) {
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
