import { type ApiResult, callApi, jsonInit } from '../callApi';
import { asSentText } from '../records/coerce';
import { cutText } from '../shortenText';
import type { ApiClient } from './callFeatureApi';

/**
 * Asks the engine for a reply that the user could send after the message `after`. Returns null if
 * there is none.
 */
export const suggestReply = (
  client: ApiClient,
  botId: string,
  threadId: string,
  after: string,
): Promise<ApiResult<string | null>> =>
  callApi(
    client,
    '/api/suggested-reply',
    jsonInit('POST', { botId, threadId, after }),
    (body) => cutText(asSentText(body.text).trim(), 500) || null,
    15_000,
  );

/** Returns at most three short replies, without duplicates. */
export function pickSuggestedReplies(
  first: string | null | undefined,
  more: readonly string[] = [],
): string[] {
  const picked = new Map<string, string>();
  for (const text of [first ?? '', ...more]) {
    const reply = text.replace(/\s+/g, ' ').trim();
    const key = reply.toLocaleLowerCase();
    if (reply !== '' && reply.length <= 200 && !picked.has(key)) picked.set(key, reply);
  }
  return [...picked.values()].slice(0, 3);
}
