/*
 * Answers searches and index statistics for the workspace of the request. Both handlers pass on a
 * freshly read list of rooms, so the statistics cover the same choice of rooms as a search.
 */
import { Hono } from 'hono';
import { Input } from '../base/http/input';
import type { ApiEnv } from '../context';
import { listSearchableRooms } from '../rooms/searchableRooms';
import { describeIndex } from '../workspaces/search/describeIndex';
import { search as runSearch } from '../workspaces/search/search';
import { MAX_QUERY_LENGTH, searchScopes } from '../workspaces/search/searchQuery';

export const search = new Hono<ApiEnv>()
  .get('/tolva-search', async (c) => {
    const query = new Input(c.req.query());
    // Text that is no number gives NaN, which `|| 30` below turns into 30, as it does with 0.
    // Other values are rounded and kept within 1 to 100, so 250 becomes 100 and -5 becomes 1.
    const limit = Number(c.req.query('limit') ?? 30);
    return c.json(
      await runSearch(c.var.workspace, {
        text: query.optionalText('q', { max: MAX_QUERY_LENGTH, mayBeBlank: true }) ?? '',
        scope: query.optionalOneOf('scope', searchScopes) ?? 'all',
        withoutRoutines: c.req.query('exclude_cron') !== '0',
        withArchive: true,
        withSkills: true,
        limit: Math.min(100, Math.max(1, Math.round(limit) || 30)),
        botId: query.optionalText('bot_id'),
        threadId: query.optionalText('thread_id'),
        after: query.optionalText('after'),
        rooms: listSearchableRooms(c.var.workspace),
      }),
    );
  })
  .get('/tolva-search/stats', (c) =>
    c.json(describeIndex(c.var.workspace, listSearchableRooms(c.var.workspace))),
  );
