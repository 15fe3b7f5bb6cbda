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

/** The frame that has reported last. It needs not hear of its own entries. */
let teller = '';

export function keepEntries(key: string, entries: Entries, frame: string): void {
  const { [key]: _, ...others } = pageEntries.read();
  const pages = Object.entries(others);
  const text = JSON.stringify(entries);
  let letters = pages.reduce((sum, [, one]) => sum + one.length, text.length);
  while (letters > MOST_ENTRIES && pages.length > 0) letters -= pages.shift()?.[1].length ?? 0;
  teller = frame;
  pageEntries.set(Object.fromEntries([...pages, [key, text]]));
}

/** Tells a frame what is known already and what other frames report, until the returned function is called. */
export function followEntries(
  key: string,
  listener: string,
  show: (entries: Entries) => void,
): () => void {
  let shown: string | undefined;
  const update = () => {
    const text = pageEntries.get()[key];
    if (text === shown) return;
    shown = text;
    if (text && teller !== listener) show(JSON.parse(text));
  };
  update();
  return pageEntries.subscribe(update);
}
