import type { KeyboardEvent } from 'react';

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
  const { key, keyCode, shiftKey, ctrlKey, metaKey, nativeEvent } = event;
  // Safari has ended the composition when the key comes, and marks it by the code only.
  if (key !== 'Enter' || isComposing || nativeEvent.isComposing || keyCode === 229) return 'leave';
  if (isEmpty && !shiftKey) return 'swallow';
  const sends = sendsWithModifier ? ctrlKey || metaKey : !shiftKey;
  return sends ? 'send' : 'leave';
}
