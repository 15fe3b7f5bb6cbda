import { asRecord } from '../../engine/records/coerce';
import { storedValue } from '../../engine/storedValue';

/** In letters, for all pages together. */
export const MOST_LETTERS = 262_144;

/** Keeps a text for each page by its key on this device, that of the page used last at the end. */
export function createPageTexts(storageKey: string) {
  const texts = storedValue<Record<string, string>>({
    key: storageKey,
    initial: {},
    read: (text) => asRecord(JSON.parse(text)) as Record<string, string>,
    write: JSON.stringify,
  });
  // It hears of a new person also while no page is shown.
  texts.subscribe(() => {});
  return {
    get: texts.get,
    subscribe: texts.subscribe,
    keep(key: string, text: string): void {
      const { [key]: former, ...others } = texts.read();
      // A page in motion tells the same again and again.
      if (former === text && Object.keys(texts.get()).at(-1) === key) return;
      const pages = Object.entries(others);
      let letters = pages.reduce((sum, [, one]) => sum + one.length, text.length);
      while (letters > MOST_LETTERS && pages.length > 0) letters -= pages.shift()?.[1].length ?? 0;
      texts.set(Object.fromEntries([...pages, [key, text]]));
    },
  };
}
