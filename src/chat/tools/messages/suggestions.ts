import { pickSuggestedReplies, suggestReply } from '../../../engine/endpoints/suggestedReplies';
import type { Message } from '../../../engine/records/types';
import { createStore } from '../../../engine/store';
import { currentLanguage } from '../../../i18n/translate';
import { isClosedCard } from '../../cards/cardRules';

type Client = Parameters<typeof suggestReply>[0];

/** Returns the last message if it is from the bot, because the user would reply to it. */
export function findMessageToAnswer(messages: Message[]): Message | undefined {
  const anchor = messages.findLast(
    ({ role, kind, text, card }) =>
      role === 'user' || (kind !== 'activity' && kind !== 'digest' && (text !== '' || card)),
  );
  return anchor?.role === 'bot' ? anchor : undefined;
}

export function getSuggestedReplies({ card }: Message, suggested: string | null): string[] {
  const isOpen = card && !card.requestId && !isClosedCard(card);
  return pickSuggestedReplies(suggested, isOpen ? card.options : []);
}

const MAX_CACHED = 200;

/**
 * The engine's suggestions by thread, message, language and account. Null while a suggestion is
 * loading, or if there is none.
 */
export const suggestionCache = createStore({ texts: new Map<string, string | null>() });

export const getSuggestionKey = (threadId: string, messageId: string, account = '') =>
  `${threadId}:${messageId}:${currentLanguage()}:${account}`;

function cacheSuggestion(key: string, text: string | null): void {
  const entries = [...suggestionCache.get().texts].filter(([other]) => other !== key);
  suggestionCache.set({ texts: new Map([...entries, [key, text] as const].slice(-MAX_CACHED)) });
}

/** Loads the suggestion for a message only once. */
export async function loadSuggestion(
  client: Client,
  botId: string,
  threadId: string,
  messageId: string,
  account?: string,
): Promise<void> {
  const key = getSuggestionKey(threadId, messageId, account);
  if (suggestionCache.get().texts.has(key)) return;
  cacheSuggestion(key, null);
  const result = await suggestReply(client, botId, threadId, messageId).catch(() => null);
  if (result?.ok && result.value) cacheSuggestion(key, result.value);
}
