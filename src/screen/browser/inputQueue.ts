import type { BrowserInput, BrowserInputBatch } from './browserState';

const MAX_QUEUED = 96;
const MAX_BATCH_SIZE = 64;

const isMove = ({ eventType }: BrowserInput) => eventType === 'mouseMoved';

/**
 * Whether the event releases a key or mouse button. These events are sent again after an error,
 * because the key would otherwise stay pressed.
 */
const isRelease = ({ eventType }: BrowserInput) =>
  eventType === 'mouseReleased' || eventType === 'keyUp';

interface InputQueueOptions {
  canSend: () => boolean;
  /** Resolves to false if the input was not delivered. */
  send: (input: BrowserInput | BrowserInputBatch) => Promise<boolean>;
}

/**
 * Sends input events in order, one request at a time. Consecutive mouse moves are merged into the
 * last one.
 */
export function createInputQueue({ canSend, send }: InputQueueOptions) {
  let queue: BrowserInput[] = [];
  let sending: Promise<void> | null = null;

  async function sendAll(): Promise<void> {
    // Waits for a microtask, so that events of the same key press are sent in one batch.
    await null;
    while (queue.length > 0 && canSend()) {
      const events = queue.splice(0, MAX_BATCH_SIZE);
      const [only] = events;
      const input = only && events.length === 1 ? only : { type: 'input_batch' as const, events };
      if (await send(input)) continue;
      queue = [...events, ...queue].filter(isRelease);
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
      const last = queue.at(-1);
      if (input.type !== 'input_batch' && isMove(input) && last && isMove(last)) {
        queue[queue.length - 1] = input;
        return;
      }
      queue.push(...(input.type === 'input_batch' ? input.events : [input]));
      if (queue.length > MAX_QUEUED) queue = queue.filter((one) => !isMove(one));
      void flush();
    },
    dropAllButReleases(): void {
      queue = queue.filter(isRelease);
    },
    clear(): void {
      queue = [];
    },
  };
}
