import { createContext } from 'react';
import type { EngineState, Selection } from '../shell/engineState/types';

/**
 * Whether the canvas and the image viewer can open. Buttons that open them are hidden where they
 * cannot.
 */
export const CanvasAvailableContext = createContext(false);

/**
 * The thread that the live pages below this provider report to. Needed where a second chat is
 * open beside the main one.
 */
interface PageChatContext extends Pick<Selection, 'threadId'> {
  /** Its selection tells which chat is open. */
  engine: EngineState;
}

/** Null if pages belong to the chat that is open when they start. */
export const PageChatContext = createContext<PageChatContext | null>(null);
