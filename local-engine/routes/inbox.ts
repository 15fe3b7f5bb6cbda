import { Hono } from 'hono';
import { notFound } from '../base/http/refusal';
import type { ApiEnv, Workspace } from '../context';
import { countUnread, listInbox, markAllRead, markInbox } from '../homes/threads/inbox';
import { markSeen } from '../homes/threads/inboxRows';
import { listWaitingInRooms, markInRooms } from '../rooms/waiting';
import { endNewsOfWishes } from '../showcase/wishes';

const marks = ['read', 'unread', 'done'] as const;

const listUnreadInRooms = (w: Workspace) => listWaitingInRooms(w).filter(({ unread }) => unread);

export const inbox = new Hono<ApiEnv>()
  .get('/inbox', (c) => {
    const w = c.var.workspace;
    return c.json({ rows: [...listInbox(w), ...listWaitingInRooms(w)] });
  })
  .get('/inbox/count', (c) => {
    const w = c.var.workspace;
    return c.json({ count: countUnread(w) + listUnreadInRooms(w).length });
  })
  .post('/inbox/read-all', (c) => {
    const w = c.var.workspace;
    markAllRead(w);
    for (const { id } of listUnreadInRooms(w)) markInRooms(w, id, 'read');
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
    const [w, id] = [c.var.workspace, c.req.param('id')];
    // Who has gone in the meantime waits for no answer.
    if (mark === 'done') endNewsOfWishes(w);
    if (!markInRooms(w, id, mark)) markInbox(w, id, mark);
    return c.json({ ok: true });
  });
