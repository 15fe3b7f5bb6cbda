/*
 * Lists files through `listFileLibrary`, either for the bot in the path, with hidden files
 * included, or for the whole workspace with an optional bot and hidden files only on request.
 */
import { Hono } from 'hono';
import { queryNumber } from '../base/http/input';
import type { ApiEnv } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import { listFileLibrary } from '../workspaces/files/fileLibrary';

export const library = new Hono<ApiEnv>()
  .get('/bots/:id/library', async (c) => {
    const w = c.var.workspace;
    const { id } = requireBot(w, c.req.param('id'));
    return c.json(await listFileLibrary(w, { botId: id, withHidden: true, limit: 500 }));
  })
  .get('/tolva-library/all', async (c) => {
    const w = c.var.workspace;
    const botId = c.req.query('botId');
    // Without `botId` there is nothing to check, and the list is not narrowed to one bot.
    if (botId) requireBot(w, botId);
    const withHidden = c.req.query('includeHidden') === '1';
    return c.json(
      await listFileLibrary(w, { botId, withHidden, limit: queryNumber(c, 'limit', 200, 500) }),
    );
  });
