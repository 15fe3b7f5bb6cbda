import type { SearchEntry } from './entries';
import { rowsOf, type SearchSections } from './joinResults';

export type KeyAction =
  | { do: 'leaveBot' }
  | { do: 'enterBot'; botId: string }
  | { do: 'open'; entry: SearchEntry }
  | { do: 'choose'; index: number };

interface Place {
  sections: SearchSections;
  activeIndex: number;
  query: string;
  isScoped: boolean;
  isInInput: boolean;
}

type Pressed = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'metaKey' | 'ctrlKey'>;

/** What a key does in the search; null leaves it to the browser. */
export function findKeyAction(
  { key, shiftKey, metaKey, ctrlKey }: Pressed,
  { sections, activeIndex, query, isScoped, isInInput }: Place,
): KeyAction | null {
  const rows = rowsOf(sections);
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
  // On the buttons these keys keep their own meaning: nobody could tab past the filters otherwise.
  if (!isInInput) return null;
  if (key === 'Tab' && !shiftKey && row?.type === 'bot')
    return { do: 'enterBot', botId: row.botId };
  if (key === 'Backspace' && isScoped && query === '') return { do: 'leaveBot' };
  if (key === 'Enter' && row) return { do: 'open', entry: row };
  return null;
}
