/*
 * Reads the inbox and its count, and marks items or whole threads. The marking requests carry an
 * empty JSON object and return the answer uninterpreted, so a caller has to update or reload its
 * own list and count.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { asNumber, asRecord } from '../records/coerce';
import { normalizeInbox } from '../records/workspaceInbox';
import type { InboxAction, InboxItem } from '../records/workspaceTypes';

export const getInbox = (client: RequestCore): Promise<InboxItem[]> =>
  client.request('/api/inbox', {}, normalizeInbox);

export const getInboxCount = (client: RequestCore): Promise<number> =>
  client.request('/api/inbox/count', {}, (response) => asNumber(asRecord(response).count));

/**
 * The action becomes the last path segment: `i/1` with `unread` gives `/api/inbox/i%2F1/unread`.
 * Only the ID is encoded, so each action has to be a valid path segment as it stands.
 */
export const markInbox = (
  client: RequestCore,
  itemId: string,
  action: InboxAction,
): Promise<unknown> =>
  client.request(`/api/inbox/${encodeURIComponent(itemId)}/${action}`, jsonInit('POST', {}));

/** Marks the answers in a thread as read. Call it while the user is looking at the thread. */
export const markThreadSeen = (client: RequestCore, threadId: string): Promise<unknown> =>
  client.request(`/api/threads/${encodeURIComponent(threadId)}/seen`, jsonInit('POST', {}));

export const markAllInboxRead = (client: RequestCore): Promise<unknown> =>
  client.request('/api/inbox/read-all', jsonInit('POST', {}));
