import type { Frame } from '../../wire';

/**
 * Pauses a running turn in tests once its page shows a given text. It continues when the test
 * sets another text or none.
 */
export class Breakpoint {
  private pause: { text: string; isOver: Promise<void>; end: () => void } | null = null;

  set(text: string | undefined): void {
    this.pause?.end();
    let end = () => {};
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    this.pause = text === undefined ? null : { text, isOver: ended, end };
  }

  async waitWhileHit(readShown: () => Frame[], signal: AbortSignal): Promise<void> {
    while (this.pause && JSON.stringify(readShown()).includes(this.pause.text)) {
      const stopped = new Promise((resolve) => signal.addEventListener('abort', resolve));
      await Promise.race([this.pause.isOver, stopped]);
      signal.throwIfAborted();
    }
  }
}
