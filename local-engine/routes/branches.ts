import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { editMessage, forkThread, switchBranch } from '../bot/turn/branches';
import type { ApiEnv } from '../context';
import { describeThread, requireThreadOfBot } from '../workspaces/threads/threads';

export const branches = new Hono<ApiEnv>()
  .post('/bots/:botId/messages/:messageId/edit', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { botId, messageId } = c.req.param();
    const thread = requireThreadOfBot(w, botId, input.text('threadId'));
    const text = input.text('text', { max: Number.POSITIVE_INFINITY });
    const sendId = input.text('sendId', { max: 200 });
    return c.json({ ok: true, message: editMessage(w, thread, { messageId, text, sendId }) });
  })
  .post('/bots/:botId/active-branch', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const thread = requireThreadOfBot(w, c.req.param('botId'), input.text('threadId'));
    return c.json({ ok: true, activeLeafId: switchBranch(w, thread, input.text('messageId')) });
  })
  .post('/bots/:botId/tasks/:threadId/forks', async (c) => {
    const w = c.var.workspace;
    const { botId, threadId } = c.req.param();
    const thread = requireThreadOfBot(w, botId, threadId);
    const fork = await forkThread(w, thread, (await readInput(c)).text('messageId'));
    return c.json({ task: describeThread(w, fork), bot: { id: botId } }, 201);
  });
