import { pickSuggestedReplies, suggestReply } from '../../../../engine/endpoints/suggestedReplies';
import type { Message } from '../../../../engine/records/types';
import { createStore } from '../../../../engine/store';
import { currentLanguage } from '../../../../i18n/translate';

type Client = Parameters<typeof suggestReply>[0];

/** The answer that the user would reply to now. */
export function findAnchor(messages: Message[]): Message | undefined {
  const anchor = messages.findLast(
    ({ role, kind, text, card }) =>
      role === 'user' || (kind !== 'activity' && kind !== 'digest' && (text !== '' || card)),
  );
  return anchor?.role === 'bot' ? anchor : undefined;
}

export function repliesTo({ card }: Message, suggested: string | null): string[] {
  const isOpen = card && !card.requestId && !card.answered;
  return pickSuggestedReplies(suggested, isOpen ? card.options : []);
}

const mostKept = 200;

/** What the engine proposed, by thread, message, language and the account that was asked. Null while it is asked, and when it has none. */
export const suggestionCache = createStore({ texts: new Map<string, string | null>() });

export const suggestionKey = (threadId: string, messageId: string, account = '') =>
  `${threadId}:${messageId}:${currentLanguage()}:${account}`;

function keep(key: string, text: string | null): void {
  const entries = [...suggestionCache.get().texts].filter(([other]) => other !== key);
  suggestionCache.set({ texts: new Map([...entries, [key, text] as const].slice(-mostKept)) });
}

/** Asks once for each message, whoever shows the suggestions. */
export async function askForSuggestion(
  client: Client,
  botId: string,
  threadId: string,
  messageId: string,
  account?: string,
): Promise<void> {
  const key = suggestionKey(threadId, messageId, account);
  if (suggestionCache.get().texts.has(key)) return;
  keep(key, null);
  const result = await suggestReply(client, botId, threadId, messageId).catch(() => null);
  if (result?.ok && result.value) keep(key, result.value);
}
