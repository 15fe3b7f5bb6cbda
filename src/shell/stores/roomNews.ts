import { createStore } from '../../engine/store';

/** Whether somebody has written in a room since the viewer read it. The rooms tell it while they are known. */
export const roomNews = createStore({ isUnread: false });
