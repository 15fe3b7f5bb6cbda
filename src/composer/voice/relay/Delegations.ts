/** The voice agent would be silent for too long if it waited for the bot any longer. */
const RESPONSE_TIMEOUT_MS = 8000;
const PENDING_TEXT = 'I am working on it; the result will follow as an update.';

/**
 * The requests that the voice agent has delegated to the bot. Each one is resolved by the bot's
 * answer or by a timeout.
 */
export class Delegations {
  private readonly pending = new Map<unknown, (answer: string) => void>();

  waitForResult(id: string): Promise<string> {
    return new Promise((resolve) => {
      const settle = (answer: string) => {
        clearTimeout(timer);
        if (this.pending.get(id) === settle) this.pending.delete(id);
        resolve(answer);
      };
      const timer = setTimeout(settle, RESPONSE_TIMEOUT_MS, PENDING_TEXT);
      this.pending.set(id, settle);
    });
  }

  /** Returns false if no request waits for this answer. */
  resolveRequest(id: unknown, content: string): boolean {
    const settle = this.pending.get(id);
    settle?.(content || PENDING_TEXT);
    return settle !== undefined;
  }

  close(): void {
    for (const settle of [...this.pending.values()]) settle(PENDING_TEXT);
  }
}
