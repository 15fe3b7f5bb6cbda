import { hashText } from '../../engine/hashText';
import type { HighlightLine } from './syntaxColors';

const maxEntries = 200;
const maxCharacters = 4 * 1024 * 1024;

interface CacheEntry {
  /** Null if the code has no highlighting. Cached too, so that the code is not processed again. */
  tokens: HighlightLine[] | null;
  /** The length of the code in characters. */
  size: number;
}

export const codeHash = (code: string): string => hashText(code).toString(36);

/** An LRU cache of highlighted code. It relies on the insertion order of the map. */
export function createTokenCache() {
  const entries = new Map<string, CacheEntry>();
  let total = 0;
  const remove = (key: string) => {
    total -= entries.get(key)?.size ?? 0;
    entries.delete(key);
  };
  return {
    has: (key: string) => entries.has(key),
    get(key: string): CacheEntry | undefined {
      const entry = entries.get(key);
      if (entry) {
        entries.delete(key);
        entries.set(key, entry);
      }
      return entry;
    },
    set(key: string, entry: CacheEntry): void {
      if (entry.size > maxCharacters) return;
      remove(key);
      entries.set(key, entry);
      total += entry.size;
      for (const oldest of entries.keys()) {
        if (entries.size <= maxEntries && total <= maxCharacters) break;
        remove(oldest);
      }
    },
  };
}

export const codeTokenCache = createTokenCache();
