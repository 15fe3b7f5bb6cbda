/*
 * Reads the list of bots and the messages of a thread. Each function builds a query, sends it
 * through the client and converts the answer to typed records.
 */
import type { RequestCore } from '../client/requestCore';
import { normalizeBot } from '../records/bot';
import { asRecord, collect } from '../records/coerce';
import { normalizeMessagePage } from '../records/message';
import type { Bot, MessagePage } from '../records/types';

export function getBots(client: RequestCore, messageCount = 80): Promise<Bot[]> {
  const path = `/api/bots?messages=${messageCount}&tail=20&threads=page`;
  return client.request(path, {}, (value) => {
    const response = asRecord(value);
    // Keeps the queued messages on the client, since the returned list has no place for them. Each
    // load replaces the previous value.
    client.lastQueued579 = response.botQueuedMessages;
    return collect(response.bots, normalizeBot);
  });
}

export function getThread(
  client: RequestCore,
  threadId: string,
  isDefaultBot = false,
  before?: string | null,
  isFresh = false,
): Promise<MessagePage> {
  const query = new URLSearchParams({ limit: '100' });
  if (before) query.set('before', before);
  // The current time makes each address different, so a cache that ignores "no-store" has no match
  // either.
  if (isFresh) query.set('_', String(Date.now()));
  return client.request(
    `/api/threads/${encodeURIComponent(threadId)}/messages?${query}`,
    isFresh ? { cache: 'no-store' } : {},
    (response) => normalizeMessagePage(response, isDefaultBot),
  );
}
