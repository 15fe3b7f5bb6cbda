import type { RuntimeEvent } from '../../../engine/records/types';

/** Runs the callback before the next repaint. Returns a function that cancels it. */
export type NextFrame = (call: () => void) => () => void;

const continuesText = (last: RuntimeEvent, next: RuntimeEvent) =>
  last.threadId === next.threadId &&
  last.itemId === next.itemId &&
  last.turnId === next.turnId &&
  last.streamKind === next.streamKind &&
  // An event without an id cannot be matched with an earlier text, so it starts a new one.
  Boolean(next.itemId ?? next.turnId);

/**
 * Buffers streamed text until the next animation frame, so that a text renders once however many
 * deltas arrive.
 */
export function createDeltaBuffer(nextFrame: NextFrame, apply: (events: RuntimeEvent[]) => void) {
  let buffered: RuntimeEvent[] = [];
  let cancel: (() => void) | undefined;

  function flush(): void {
    cancel?.();
    cancel = undefined;
    const events = buffered;
    buffered = [];
    if (events.length > 0) apply(events);
  }

  return {
    add(event: RuntimeEvent): void {
      const last = buffered.at(-1);
      if (last && continuesText(last, event)) {
        const delta = (last.delta ?? '') + (event.delta ?? '');
        buffered[buffered.length - 1] = { ...last, delta };
      } else {
        buffered.push(event);
      }
      cancel ??= nextFrame(flush);
    },
    flush,
    hasThread: (threadId: string) => buffered.some((event) => event.threadId === threadId),
  };
}
