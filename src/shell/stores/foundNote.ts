import { createStore } from '../../engine/store';

interface FoundNote {
  botId: string;
  path: string;
}

/**
 * The memory note that a search has found. It is kept until the user leaves the memory of its
 * bot.
 */
export const foundNote = createStore<{ note: FoundNote | null }>({ note: null });
