import { createContext } from 'react';
import type { EngineState, Selection } from '../shell/engineState/types';

/**
 * Whether the chat stands on the stage. Only there are the canvas and the viewer of pictures, which show
 * large what a message carries: elsewhere their buttons would do nothing.
 */
export const BesideChat = createContext(false);

/** The chat to which pages belong that may also stand beside another one. */
interface PageChat extends Pick<Selection, 'threadId'> {
  /** Knows which chat is open. */
  engine: EngineState;
}

/** Null where pages belong to the chat that is open when they begin to run. */
export const PageChat = createContext<PageChat | null>(null);
