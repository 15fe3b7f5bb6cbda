import { type ApiResult, callApi, jsonInit } from '../callApi';
import { asSentText, cutText } from '../records/coerce';
import type { ApiClient } from './callFeatureApi';

/** A reply that the user may want to give to the message `after`, or null. */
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

/** At most three short replies, none of them twice. */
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
