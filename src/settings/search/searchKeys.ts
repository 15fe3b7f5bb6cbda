import { getRows, type SearchSections } from './joinResults';
import type { SearchEntry } from './searchEntries';

export type KeyAction =
  | { do: 'leaveBot' }
  | { do: 'enterBot'; botId: string }
  | { do: 'open'; entry: SearchEntry }
  | { do: 'choose'; index: number };

interface SearchState {
  sections: SearchSections;
  activeIndex: number;
  query: string;
  isScoped: boolean;
  isInInput: boolean;
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'metaKey' | 'ctrlKey'>;

/** Returns the action of a key, or null if the browser should handle it. */
export function findKeyAction(
  { key, shiftKey, metaKey, ctrlKey }: KeyPress,
  { sections, activeIndex, query, isScoped, isInInput }: SearchState,
): KeyAction | null {
  const rows = getRows(sections);
  const row = rows[activeIndex];
  if (key === 'Escape') return isScoped ? { do: 'leaveBot' } : null;
  if ((metaKey || ctrlKey) && /^[1-5]$/.test(key)) {
    const entry = sections.bots[Number(key) - 1];
    return entry ? { do: 'open', entry } : null;
  }
  const step = { ArrowDown: 1, ArrowUp: -1 }[key];
  if (step) {
    const index = (activeIndex + step + rows.length) % rows.length;
    return row ? { do: 'choose', index } : null;
  }
  // Buttons keep the normal function of these keys. Otherwise the keyboard could not move past
  // the filters.
  if (!isInInput) return null;
  if (key === 'Tab' && !shiftKey && row?.type === 'bot')
    return { do: 'enterBot', botId: row.botId };
  if (key === 'Backspace' && isScoped && query === '') return { do: 'leaveBot' };
  if (key === 'Enter' && row) return { do: 'open', entry: row };
  return null;
}
