import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { asNumber, asRecord } from '../records/coerce';
import { normalizeInbox } from '../records/workspaceInbox';
import type { InboxAction, InboxItem } from '../records/workspaceTypes';

export const getInbox = (client: RequestCore): Promise<InboxItem[]> =>
  client.request('/api/inbox', {}, normalizeInbox);

export const getInboxCount = (client: RequestCore): Promise<number> =>
  client.request('/api/inbox/count', {}, (answer) => asNumber(asRecord(answer).count));

export const markInbox = (
  client: RequestCore,
  itemId: string,
  action: InboxAction,
): Promise<unknown> =>
  client.request(`/api/inbox/${encodeURIComponent(itemId)}/${action}`, jsonInit('POST', {}));

/** Whoever reads the page has this thread before their eyes. */
export const markThreadSeen = (client: RequestCore, threadId: string): Promise<unknown> =>
  client.request(`/api/threads/${encodeURIComponent(threadId)}/seen`, jsonInit('POST', {}));

export const markAllInboxRead = (client: RequestCore): Promise<unknown> =>
  client.request('/api/inbox/read-all', jsonInit('POST', {}));
