import type { Entries } from '../../engine/sandbox/entries';
import { createPageTexts } from './pageTexts';

/**
 * What was entered into each page, as JSON. The card in the chat and the large view are two frames of one
 * page, and neither may seem to have lost what was entered into the other, also when the client was
 * closed in between.
 */
export const pageEntries = createPageTexts('tolva.canvas.entries');

export type JoinedFrame = ReturnType<typeof joinFrames>;

/** Joins a frame to the others of its page, in this window and elsewhere: it hears what is known already
 * and what they report, and they hear of it, until it leaves. */
export function joinFrames(key: string, show: (entries: Entries) => void) {
  /** What this frame holds, and needs not hear. */
  let held: string | undefined;
  const update = () => {
    const text = pageEntries.get()[key];
    if (text === held) return;
    held = text;
    if (text) show(JSON.parse(text));
  };
  update();
  return {
    keep(entries: Entries): void {
      held = JSON.stringify(entries);
      pageEntries.keep(key, held);
    },
    leave: pageEntries.subscribe(update),
  };
}
