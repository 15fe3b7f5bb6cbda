import { createStore } from '../../engine/store';

/** Whether a newer Tolva stands ready: the page may be loaded anew when it suits. */
export const release = createStore({ isNewReady: false });
