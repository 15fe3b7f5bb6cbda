import type { BrowserInput, BrowserInputBatch } from './types';

const MOST_WAITING = 96;
const MOST_AT_ONCE = 64;

const isMove = ({ eventType }: BrowserInput) => eventType === 'mouseMoved';

/** What must arrive in any case, or a key or button stays pressed. */
const isRelease = ({ eventType }: BrowserInput) =>
  eventType === 'mouseReleased' || eventType === 'keyUp';

interface Options {
  canSend: () => boolean;
  /** Resolves to false when the input did not arrive. */
  send: (input: BrowserInput | BrowserInputBatch) => Promise<boolean>;
}

/** Sends input in its order, one request after the other. Only the last of many moves counts. */
export function createInputQueue({ canSend, send }: Options) {
  let waiting: BrowserInput[] = [];
  let sending: Promise<void> | null = null;

  async function sendAll(): Promise<void> {
    // What belongs together, as a key and its letter, travels together.
    await null;
    while (waiting.length > 0 && canSend()) {
      const events = waiting.splice(0, MOST_AT_ONCE);
      const [only] = events;
      const input = only && events.length === 1 ? only : { type: 'input_batch' as const, events };
      if (await send(input)) continue;
      waiting = [...events, ...waiting].filter(isRelease);
      return;
    }
  }

  function flush(): Promise<void> {
    sending ??= sendAll().finally(() => {
      sending = null;
    });
    return sending;
  }

  return {
    flush,
    add(input: BrowserInput | BrowserInputBatch): void {
      const last = waiting.at(-1);
      if (input.type !== 'input_batch' && isMove(input) && last && isMove(last)) {
        waiting[waiting.length - 1] = input;
        return;
      }
      waiting.push(...(input.type === 'input_batch' ? input.events : [input]));
      if (waiting.length > MOST_WAITING) waiting = waiting.filter((one) => !isMove(one));
      void flush();
    },
    keepReleases(): void {
      waiting = waiting.filter(isRelease);
    },
    clear(): void {
      waiting = [];
    },
  };
}
