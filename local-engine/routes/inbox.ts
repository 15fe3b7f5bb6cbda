import { Hono } from 'hono';
import { notFound } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { countUnread, listInbox, markAllRead, markInbox } from '../homes/threads/inbox';
import { markSeen } from '../homes/threads/inboxRows';

const marks = ['read', 'unread', 'done'] as const;

export const inbox = new Hono<ApiEnv>()
  .get('/inbox', (c) => c.json({ rows: listInbox(c.var.workspace) }))
  .get('/inbox/count', (c) => c.json({ count: countUnread(c.var.workspace) }))
  .post('/inbox/read-all', (c) => {
    markAllRead(c.var.workspace);
    return c.json({ ok: true });
  })
  // A page says so of each answer that it shows while somebody can see it.
  .post('/threads/:id/seen', (c) => {
    markSeen(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  })
  .post('/inbox/:id/:mark', (c) => {
    const mark = marks.find((one) => one === c.req.param('mark'));
    if (!mark) throw notFound('action');
    markInbox(c.var.workspace, c.req.param('id'), mark);
    return c.json({ ok: true });
  });
