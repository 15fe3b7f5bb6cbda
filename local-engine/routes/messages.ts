/*
 * Serves the messages of a thread and accepts what a user does in a conversation: sending a
 * message or a form, interrupting a turn, and steering or removing a queued message. The handlers
 * resolve the thread first, and where the path names a bot as well, sending and interrupting go
 * through `requireThreadOfBot`. The work itself is left to the turn, form and queue functions.
 */
import { Hono } from 'hono';
import { notFound } from '../base/http/apiError';
import { type Input, queryNumber, readInput } from '../base/http/input';
import { submitForm } from '../bot/approvals/forms';
import { receiveMessage, steerQueuedMessage } from '../bot/turn/receiveMessage';
import type { ApiEnv } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import { listMessages } from '../workspaces/threads/messages';
import { closeQueueItem, findQueueItem } from '../workspaces/threads/queue';
import { listStoppedAnswers } from '../workspaces/threads/stoppedAnswers';
import { requireThread, requireThreadOfBot } from '../workspaces/threads/threads';

/**
 * `values` is handed on as raw fields; their content is not checked here.
 */
const readFormAction = (input: Input) => ({
  messageId: input.text('messageId'),
  ref: input.text('ref'),
  rev: input.number('rev'),
  values: input.record('values').fields,
});

export const messages = new Hono<ApiEnv>()
  .get('/threads/:threadId/messages', (c) => {
    const w = c.var.workspace;
    const thread = requireThread(w, c.req.param('threadId'));
    const page = listMessages(
      w,
      thread.id,
      queryNumber(c, 'limit', 100, 500),
      c.req.query('before'),
    );
    // Keeps only the stopped answers whose preceding message is on this page. With messages m5 to
    // m9 on the page, an answer after m7 stays and one after m4 is dropped.
    const stopped = listStoppedAnswers(w, thread.id, page.messages).filter(({ afterId }) =>
      page.messages.some(({ id }) => id === afterId),
    );
    return c.json({ ...page, stopped, activeLeafId: thread.leafId });
  })
  .post('/bots/:botId/messages', async (c) => {
    const w = c.var.workspace;
    const bot = requireBot(w, c.req.param('botId'));
    const input = await readInput(c);
    // A request without `threadId` goes to the bot's own current thread. Either way the id passes
    // through `requireThreadOfBot` before it is used.
    const requestedThreadId = input.optionalText('threadId') ?? bot.threadId;
    const { id: threadId } = requireThreadOfBot(w, bot.id, requestedThreadId);
    const sendId = input.text('sendId', { max: 200 });
    const action = input.optionalRecord('widgetAction');
    // A form answer ends the request here, so it needs no `text`, which is read only for an
    // ordinary message.
    if (action) return c.json(submitForm(w, { threadId, sendId, ...readFormAction(action) }));
    const sent = receiveMessage(w, {
      botId: bot.id,
      threadId,
      sendId,
      text: input.text('text', { max: Number.POSITIVE_INFINITY }),
      replyToId: input.optionalText('replyToId'),
      isFollowUp: input.optionalOneOf('followUp', ['queue']) !== undefined,
    });
    return c.json(sent);
  })
  .post('/bots/:botId/interrupt', async (c) => {
    const w = c.var.workspace;
    const threadId = (await readInput(c)).text('threadId');
    // If the thread has no entry in `turns`, nothing is stopped and the answer is still ok, so a
    // late or repeated interrupt does no harm.
    w.turns.get(requireThreadOfBot(w, c.req.param('botId'), threadId).id)?.stop();
    return c.json({ ok: true });
  })
  .post('/bots/:botId/queue/:queueId/steer', (c) => {
    const w = c.var.workspace;
    return c.json({ ok: true, ...steerQueuedMessage(w, c.req.param('queueId')) });
  })
  .delete('/bots/:botId/queue/:queueId', (c) => {
    const w = c.var.workspace;
    const waiting = findQueueItem(w, c.req.param('queueId'));
    // Only an item that still waits can be removed. A missing item and one in another state give
    // the same error.
    if (waiting?.state !== 'waiting') throw notFound('queued_message');
    closeQueueItem(w, waiting.id, 'removed');
    return c.json({ ok: true });
  });
