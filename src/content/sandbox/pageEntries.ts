import { asRecord } from '../../engine/records/coerce';
import type { Entries } from '../../engine/sandbox/entries';
import { storedValue } from '../../engine/storedValue';

/** In letters, for all pages together. */
export const MOST_ENTRIES = 262_144;

/**
 * What was entered into each page, by its key and as JSON, the page used last at the end. The card
 * in the chat and the large view are two frames of one page, and neither may seem to have lost what was
 * entered into the other, also when the client was closed in between.
 */
export const pageEntries = storedValue<Record<string, string>>({
  key: 'tolva.canvas.entries',
  initial: {},
  read: (text) => asRecord(JSON.parse(text)) as Record<string, string>,
  write: JSON.stringify,
});
// It hears of a new person also while no page is shown.
pageEntries.subscribe(() => {});

function store(key: string, text: string): void {
  const { [key]: _, ...others } = pageEntries.read();
  const pages = Object.entries(others);
  let letters = pages.reduce((sum, [, one]) => sum + one.length, text.length);
  while (letters > MOST_ENTRIES && pages.length > 0) letters -= pages.shift()?.[1].length ?? 0;
  pageEntries.set(Object.fromEntries([...pages, [key, text]]));
}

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
      store(key, held);
    },
    leave: pageEntries.subscribe(update),
  };
}
