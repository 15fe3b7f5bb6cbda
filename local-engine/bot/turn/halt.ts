import type { Frame } from '../../wire';

/** Lets a test look at a running turn for as long as it wants: the bot stands still once its page
 * shows a text, until the test names the next one or none. */
export class Halt {
  private order: { text: string; isOver: Promise<void>; end: () => void } | null = null;

  at(text: string | undefined): void {
    this.order?.end();
    let end = () => {};
    const isOver = new Promise<void>((resolve) => {
      end = resolve;
    });
    this.order = text === undefined ? null : { text, isOver, end };
  }

  async pass(readShown: () => Frame[], signal: AbortSignal): Promise<void> {
    while (this.order && JSON.stringify(readShown()).includes(this.order.text)) {
      const stopped = new Promise((resolve) => signal.addEventListener('abort', resolve));
      await Promise.race([this.order.isOver, stopped]);
      signal.throwIfAborted();
    }
  }
}
