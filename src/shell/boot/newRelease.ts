import { createStore } from '../../engine/store';

/** Whether a newer release is installed. It starts when the page is reloaded. */
export const release = createStore({ isNewReady: false });
