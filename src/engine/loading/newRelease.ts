import { createStore } from '../store';

/** Whether a newer release is available. It starts when the page is reloaded. */
export const release = createStore({ isNewReady: false });
