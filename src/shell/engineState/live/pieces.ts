import type { RuntimeEvent } from '../../../engine/records/types';

/** Runs the call before the next picture is drawn; the result takes it back. */
export type NextFrame = (call: () => void) => () => void;

const continues = (last: RuntimeEvent, next: RuntimeEvent) =>
  last.threadId === next.threadId &&
  last.itemId === next.itemId &&
  last.turnId === next.turnId &&
  last.streamKind === next.streamKind &&
  // Without these an event is its own text.
  Boolean(next.itemId ?? next.turnId);

/**
 * Holds streamed pieces until the next animation frame: however many arrive, the text they belong
 * to is drawn once.
 */
export function createPieces(nextFrame: NextFrame, apply: (pieces: RuntimeEvent[]) => void) {
  let waiting: RuntimeEvent[] = [];
  let cancel: (() => void) | undefined;

  function flush(): void {
    cancel?.();
    cancel = undefined;
    const pieces = waiting;
    waiting = [];
    if (pieces.length > 0) apply(pieces);
  }

  return {
    add(piece: RuntimeEvent): void {
      const last = waiting.at(-1);
      if (last && continues(last, piece)) {
        const delta = (last.delta ?? '') + (piece.delta ?? '');
        waiting[waiting.length - 1] = { ...last, delta };
      } else {
        waiting.push(piece);
      }
      cancel ??= nextFrame(flush);
    },
    flush,
    holds: (threadId: string) => waiting.some((piece) => piece.threadId === threadId),
  };
}
