import { type Context, Hono } from 'hono';
import { needMarker } from '../base/http/guard';
import { approveMutation, denyMutation } from '../bot/asking/confirm';
import type { ApiEnv } from '../context';
import { describeMutation, findMutation } from '../reach/connectors/mutations';

const path = '/tolva-connector-mint/mutations/:id';

/** What bots want to change at services, and the user's decision on it. */
export const mutations = new Hono<ApiEnv>()
  .get(path, (c: Context<ApiEnv>) => {
    const w = c.var.workspace;
    return c.json({ intent: describeMutation(w, findMutation(w, c.req.param('id') ?? '')) });
  })
  .post(`${path}/approve`, (c) => {
    needMarker(c);
    approveMutation(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true, wokeBot: true });
  })
  .post(`${path}/deny`, (c) => {
    needMarker(c);
    denyMutation(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  });
