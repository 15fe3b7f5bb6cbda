import { useRef, useState } from 'react';
import type { EngineState } from '../../shell/engineState/types';
import type { Look } from './askEngine';
import type { SearchFilter } from './entries';

const everything: Look = { query: '', filter: 'all', scope: null };
const overAllBots: SearchFilter[] = ['bots', 'waiting', 'settings'];

/** What is looked for and where, beginning with a text, and the ways to change it. `onChange` hears of each change. */
export function useLook(engine: EngineState, text: string, onChange: () => void) {
  const input = useRef<HTMLInputElement>(null);
  const [look, setLook] = useState({ ...everything, query: text });
  const change = (changes: Partial<Look>) => {
    setLook((last) => ({ ...last, ...changes }));
    onChange();
  };
  // At once: what is typed in the next moment must not be selected, and then replaced.
  const focusInput = (isSelecting = false) => {
    input.current?.focus();
    if (isSelecting) input.current?.select();
  };
  return {
    look,
    input,
    type: (query: string) => change({ query }),
    filterBy: (filter: SearchFilter) =>
      change(overAllBots.includes(filter) ? { filter, scope: null } : { filter }),
    enterBot(botId: string) {
      const bot = engine.get().bots.find(({ id }) => id === botId);
      if (!bot) return;
      change({ scope: { id: bot.id, name: bot.name }, filter: 'all' });
      focusInput(true);
    },
    leaveBot() {
      change({ scope: null, filter: 'all' });
      focusInput();
    },
    reset() {
      change(everything);
      focusInput();
    },
  };
}
