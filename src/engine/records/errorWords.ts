import type { Message } from './types';

/** Whether a text is a status report of the engine. */
export const isDigestText = (text: string): boolean => /^\s*\[digest\]/i.test(text);

/**
 * Returns the words by which a message may report that the model has failed. There are none if the
 * engine has marked how a step or an answer went, or if the bot has written the text itself.
 */
export function getErrorWords(message: Message): string {
  const { role, kind, tool, itemId, turnTerminal, hasFailed, activity, text } = message;
  if (activity) return tool?.ok === undefined ? activity.name : '';
  const isAnswer = itemId || (turnTerminal && !hasFailed);
  return role === 'user' || (kind === 'text' && isAnswer) ? '' : text;
}
