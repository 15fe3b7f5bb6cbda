import { createContext } from 'react';

/**
 * Whether the chat stands on the stage. Only there are the canvas and the viewer of pictures, which show
 * large what a message carries: elsewhere their buttons would do nothing.
 */
export const BesideChat = createContext(false);
