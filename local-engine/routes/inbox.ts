/*
 * Serves one inbox that is joined from two sources, the rows of the threads and the rows of the
 * rooms. Reading puts both lists one after the other, counting adds them up, and marking has to
 * reach the source that holds the row.
 */
import { Hono } from 'hono';
import { notFound } from '../base/http/apiError';
import type { ApiEnv, Workspace } from '../context';
import { listRoomInbox, markRoomInboxRow } from '../rooms/roomInbox';
import { clearAnsweredRequests } from '../showcase/listingRequests';
import { countUnread, listInbox, markAllRead, markInbox } from '../workspaces/threads/inbox';
import { markThreadSeen } from '../workspaces/threads/inboxRows';

const marks = ['read', 'unread', 'done'] as const;

const listUnreadRoomRows = (w: Workspace) => listRoomInbox(w).filter(({ unread }) => unread);

export const inbox = new Hono<ApiEnv>()
  .get('/inbox', (c) => {
    const w = c.var.workspace;
    return c.json({ rows: [...listInbox(w), ...listRoomInbox(w)] });
  })
  .get('/inbox/count', (c) => {
    const w = c.var.workspace;
    return c.json({ count: countUnread(w) + listUnreadRoomRows(w).length });
  })
  .post('/inbox/read-all', (c) => {
    const w = c.var.workspace;
    markAllRead(w);
    // Room rows have no call here that marks them together, so the unread ones are marked one by
    // one.
    for (const { id } of listUnreadRoomRows(w)) markRoomInboxRow(w, id, 'read');
    return c.json({ ok: true });
  })
  // The client reports each answer that it shows while the page is visible.
  .post('/threads/:id/seen', (c) => {
    markThreadSeen(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  })
  .post('/inbox/:id/:mark', (c) => {
    // The lookup also narrows the type to the three marks. A path such as `/inbox/7/open` is
    // refused before anything changes.
    const mark = marks.find((one) => one === c.req.param('mark'));
    if (!mark) throw notFound('action');
    const [w, id] = [c.var.workspace, c.req.param('id')];
    // Requests of people who have left meanwhile need no answer.
    if (mark === 'done') clearAnsweredRequests(w);
    // The rooms get the id first. Only if they do not accept it does the mark go to the inbox of
    // the threads.
    if (!markRoomInboxRow(w, id, mark)) markInbox(w, id, mark);
    return c.json({ ok: true });
  });
