/*
 * Keeps query, filter and scope in one object that each action replaces as a whole. All actions go
 * through `change`, which merges the new fields and then calls `onChange`. Entering, leaving and
 * resetting also focus the input, so the caller must attach the returned ref to it.
 */
import { useRef, useState } from 'react';
import type { EngineState } from '../../shell/engineState/types';
import type { SearchCriteria } from './fetchEngineHits';
import type { SearchFilter } from './searchEntries';

const defaultCriteria: SearchCriteria = { query: '', filter: 'all', scope: null };
/**
 * Choosing one of these filters drops the bot scope, while another filter such as 'all' keeps it.
 */
const filtersForAllBots: SearchFilter[] = ['bots', 'waiting', 'settings'];

/**
 * Holds the search criteria and the actions that change them. `onChange` is called after every
 * change.
 */
export function useSearchCriteria(engine: EngineState, text: string, onChange: () => void) {
  const input = useRef<HTMLInputElement>(null);
  const [criteria, setCriteria] = useState({ ...defaultCriteria, query: text });
  const change = (changes: Partial<SearchCriteria>) => {
    // Merging into the latest state lets two changes in one event both take effect.
    setCriteria((last) => ({ ...last, ...changes }));
    onChange();
  };
  // Selects the text immediately. A delayed selection would be replaced by the next keystroke.
  const focusInput = (isSelecting = false) => {
    input.current?.focus();
    if (isSelecting) input.current?.select();
  };
  return {
    criteria,
    input,
    setQuery: (query: string) => change({ query }),
    filterBy: (filter: SearchFilter) =>
      change(filtersForAllBots.includes(filter) ? { filter, scope: null } : { filter }),
    enterBot(botId: string) {
      const bot = engine.get().bots.find(({ id }) => id === botId);
      // An unknown id changes nothing, and `onChange` is not called.
      if (!bot) return;
      change({ scope: { id: bot.id, name: bot.name }, filter: 'all' });
      focusInput(true);
    },
    leaveBot() {
      change({ scope: null, filter: 'all' });
      focusInput();
    },
    reset() {
      change(defaultCriteria);
      focusInput();
    },
  };
}
