/** The agent cannot be silent for longer. */
const ANSWER_WITHIN = 8000;
const LATER = 'I am working on it; the result will follow as an update.';

/** Requests that the agent has handed over, each until the bot has answered or time is up. */
export class Delegations {
  private readonly waiting = new Map<unknown, (answer: string) => void>();

  wait(id: string): Promise<string> {
    return new Promise((resolve) => {
      const settle = (answer: string) => {
        clearTimeout(timer);
        if (this.waiting.get(id) === settle) this.waiting.delete(id);
        resolve(answer);
      };
      const timer = setTimeout(settle, ANSWER_WITHIN, LATER);
      this.waiting.set(id, settle);
    });
  }

  /** Tells whether anybody has waited for this answer. */
  answer(id: unknown, content: string): boolean {
    const settle = this.waiting.get(id);
    settle?.(content || LATER);
    return settle !== undefined;
  }

  close(): void {
    for (const settle of [...this.waiting.values()]) settle(LATER);
  }
}
