import { whenPersonLeaves } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';

/** A request to a bot that another screen has written. It waits until the chat stands there again. */
export const wordsForChat = createStore({ text: '' });

whenPersonLeaves(() => wordsForChat.set({ text: '' }));
