/*
 * Lets a person read one change that a bot proposes and then approve or deny it. The routes share
 * the id in the path and the caller's workspace, and both decisions demand the CSRF header before
 * they touch anything.
 */
import { type Context, Hono } from 'hono';
import { requireCsrfHeader } from '../base/http/requestGuard';
import { approveMutation, denyMutation } from '../bot/approvals/confirmMutation';
import type { ApiEnv } from '../context';
import { describeMutation, findMutation } from '../integrations/connectors/mutations';

const path = '/tolva-connector-mint/mutations/:id';

/** Changes that bots want to make at connected services, and the user's decisions about them. */
export const mutations = new Hono<ApiEnv>()
  .get(path, (c: Context<ApiEnv>) => {
    const w = c.var.workspace;
    return c.json({ intent: describeMutation(w, findMutation(w, c.req.param('id') ?? '')) });
  })
  .post(`${path}/approve`, (c) => {
    requireCsrfHeader(c);
    const intentId = approveMutation(c.var.workspace, c.req.param('id'));
    // Without an id from approveMutation the answer says wokeBot true; with one it says wokeBot
    // false and carries that id as intentId.
    return c.json({ ok: true, wokeBot: !intentId, ...(intentId && { intentId }) });
  })
  .post(`${path}/deny`, (c) => {
    requireCsrfHeader(c);
    denyMutation(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  });
