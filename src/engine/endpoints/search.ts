import type { RequestCore } from '../client/requestCore';
import { normalizeSearchPage, normalizeSearchStats } from '../records/workspaceSearch';
import type { SearchOptions, SearchPage, SearchStats } from '../records/workspaceTypes';
import { cutText } from '../shortenText';

export function tolvaSearch(
  client: RequestCore,
  text: string,
  { scope = 'all', excludeCron, limit = 30, botId, threadId, after }: SearchOptions = {},
  signal?: AbortSignal,
): Promise<SearchPage> {
  const query = new URLSearchParams({
    q: cutText(text, 300),
    scope,
    exclude_cron: excludeCron === false ? '0' : '1',
    limit: String(Math.min(100, Math.max(1, Math.round(limit)))),
  });
  if (botId) query.set('bot_id', botId);
  if (threadId) query.set('thread_id', threadId);
  if (after) query.set('after', after);
  return client.request(`/api/tolva-search?${query}`, { signal }, normalizeSearchPage);
}

export const tolvaSearchStats = (client: RequestCore, signal?: AbortSignal): Promise<SearchStats> =>
  client.request('/api/tolva-search/stats', { signal }, normalizeSearchStats);
