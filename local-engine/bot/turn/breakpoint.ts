import type { Frame } from '../../wire';

/**
 * Pauses a running turn in tests once its page shows a given text. It continues when the test
 * sets another text or none.
 */
export class Breakpoint {
  private order: { text: string; isOver: Promise<void>; end: () => void } | null = null;

  set(text: string | undefined): void {
    this.order?.end();
    let end = () => {};
    const isOver = new Promise<void>((resolve) => {
      end = resolve;
    });
    this.order = text === undefined ? null : { text, isOver, end };
  }

  async waitWhileHit(readShown: () => Frame[], signal: AbortSignal): Promise<void> {
    while (this.order && JSON.stringify(readShown()).includes(this.order.text)) {
      const stopped = new Promise((resolve) => signal.addEventListener('abort', resolve));
      await Promise.race([this.order.isOver, stopped]);
      signal.throwIfAborted();
    }
  }
}
