import type { KeyboardEvent } from 'react';
import { isComposingKey } from '../shell/kit/isComposingKey';

export type EnterAction = 'send' | 'swallow' | 'leave';

interface EnterState {
  isEmpty: boolean;
  /**
   * An input method, such as for Chinese or Japanese, is composing a word. Enter then confirms
   * the word.
   */
  isComposing: boolean;
  sendsWithModifier: boolean;
}

/**
 * Decides what Enter does in the text field. `swallow` does nothing. `leave` lets the browser
 * insert a new line.
 */
export function getEnterAction(
  event: KeyboardEvent<HTMLTextAreaElement>,
  { isEmpty, isComposing, sendsWithModifier }: EnterState,
): EnterAction {
  const { key, shiftKey, ctrlKey, metaKey, nativeEvent } = event;
  if (key !== 'Enter' || isComposing || isComposingKey(nativeEvent)) return 'leave';
  if (isEmpty && !shiftKey) return 'swallow';
  const sends = sendsWithModifier ? ctrlKey || metaKey : !shiftKey;
  return sends ? 'send' : 'leave';
}
