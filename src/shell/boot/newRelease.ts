import { createStore } from '../../engine/store';

/** Whether a newer release is installed, which a page reload starts. */
export const release = createStore({ isNewReady: false });
