import { createStore } from '../../engine/store';

interface SoughtNote {
  botId: string;
  path: string;
}

/** The note that a search has found, until the memory of its bot is left. */
export const soughtNote = createStore<{ note: SoughtNote | null }>({ note: null });
