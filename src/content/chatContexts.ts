import { createContext } from 'react';
import type { EngineState, Selection } from '../shell/engineState/types';

/**
 * Whether the canvas and the image viewer can open. Buttons that open them are hidden where they
 * cannot.
 */
export const CanvasAvailableContext = createContext(false);

/**
 * The thread that HTML pages in messages belong to. Their data and messages go there, also if a
 * second chat is open beside the main one.
 */
interface PageChatContext extends Pick<Selection, 'threadId'> {
  /** The state that contains which chat is open. */
  engine: EngineState;
}

/** Null if no thread is set. A page then belongs to the chat that is open when the page starts. */
export const PageChatContext = createContext<PageChatContext | null>(null);
