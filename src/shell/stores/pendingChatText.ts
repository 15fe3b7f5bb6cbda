import { onUserSignOut } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';

/** A request to a bot that another screen has written. It is kept until the chat is open again. */
export const pendingChatText = createStore({ text: '' });

onUserSignOut(() => pendingChatText.set({ text: '' }));
