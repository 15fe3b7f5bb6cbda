import type { KeyboardEvent } from 'react';
import { isComposingKey } from '../shell/kit/isComposingKey';

export type EnterAction = 'send' | 'swallow' | 'leave';

interface EnterState {
  isEmpty: boolean;
  /** A word is being composed, as in Chinese or Japanese: Enter belongs to it. */
  isComposing: boolean;
  sendsWithModifier: boolean;
}

/** What Enter does in the text field. */
export function enterAction(
  event: KeyboardEvent<HTMLTextAreaElement>,
  { isEmpty, isComposing, sendsWithModifier }: EnterState,
): EnterAction {
  const { key, shiftKey, ctrlKey, metaKey, nativeEvent } = event;
  if (key !== 'Enter' || isComposing || isComposingKey(nativeEvent)) return 'leave';
  if (isEmpty && !shiftKey) return 'swallow';
  const sends = sendsWithModifier ? ctrlKey || metaKey : !shiftKey;
  return sends ? 'send' : 'leave';
}
