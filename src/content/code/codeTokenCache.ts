import { hashText } from '../../engine/hashText';
import type { HighlightLine } from './tokenise';

const mostEntries = 200;
const mostCharacters = 4 * 1024 * 1024;

interface Entry {
  /** Null for code that stays plain, so that it is not asked for again. */
  tokens: HighlightLine[] | null;
  /** The length of the code. */
  size: number;
}

export const codeHash = (code: string): string => hashText(code).toString(36);

/** Remembers the newest coloured code of the page; a map keeps the order of its entries. */
export function createTokenCache() {
  const entries = new Map<string, Entry>();
  let total = 0;
  const remove = (key: string) => {
    total -= entries.get(key)?.size ?? 0;
    entries.delete(key);
  };
  return {
    has: (key: string) => entries.has(key),
    get(key: string): Entry | undefined {
      const entry = entries.get(key);
      if (entry) {
        entries.delete(key);
        entries.set(key, entry);
      }
      return entry;
    },
    set(key: string, entry: Entry): void {
      if (entry.size > mostCharacters) return;
      remove(key);
      entries.set(key, entry);
      total += entry.size;
      for (const oldest of entries.keys()) {
        if (entries.size <= mostEntries && total <= mostCharacters) break;
        remove(oldest);
      }
    },
  };
}

export const codeTokenCache = createTokenCache();
