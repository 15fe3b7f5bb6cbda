import { Hono } from 'hono';
import { type Input, queryNumber, readInput } from '../base/http/input';
import { notFound } from '../base/http/refusal';
import { submitForm } from '../bot/asking/forms';
import { receive, steerWaiting } from '../bot/turn/conversation';
import type { ApiEnv } from '../context';
import { findBot } from '../homes/bots/bots';
import { pageOfMessages } from '../homes/threads/messages';
import { findWaiting, leaveQueue } from '../homes/threads/queue';
import { listStopped } from '../homes/threads/stoppedAnswers';
import { findThread, findThreadOfBot } from '../homes/threads/threads';

const readFormAction = (input: Input) => ({
  messageId: input.text('messageId'),
  ref: input.text('ref'),
  rev: input.number('rev'),
  values: input.record('values').fields,
});

export const messages = new Hono<ApiEnv>()
  .get('/threads/:threadId/messages', (c) => {
    const w = c.var.workspace;
    const thread = findThread(w, c.req.param('threadId'));
    const page = pageOfMessages(
      w,
      thread.id,
      queryNumber(c, 'limit', 100, 500),
      c.req.query('before'),
    );
    const stopped = listStopped(w, thread.id, page.messages).filter(({ afterId }) =>
      page.messages.some(({ id }) => id === afterId),
    );
    return c.json({ ...page, stopped, activeLeafId: thread.leafId });
  })
  .post('/bots/:botId/messages', async (c) => {
    const w = c.var.workspace;
    const bot = findBot(w, c.req.param('botId'));
    const input = await readInput(c);
    const wanted = input.optionalText('threadId') ?? bot.threadId;
    const { id: threadId } = findThreadOfBot(w, bot.id, wanted);
    const sendId = input.text('sendId', { max: 200 });
    const action = input.optionalRecord('widgetAction');
    if (action) return c.json(submitForm(w, { threadId, sendId, ...readFormAction(action) }));
    const sent = receive(w, {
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
    w.turns.of(findThreadOfBot(w, c.req.param('botId'), threadId).id)?.stop();
    return c.json({ ok: true });
  })
  .post('/bots/:botId/queue/:queueId/steer', (c) => {
    const w = c.var.workspace;
    return c.json({ ok: true, ...steerWaiting(w, c.req.param('queueId')) });
  })
  .delete('/bots/:botId/queue/:queueId', (c) => {
    const w = c.var.workspace;
    const waiting = findWaiting(w, c.req.param('queueId'));
    if (waiting?.state !== 'waiting') throw notFound('queued_message');
    leaveQueue(w, waiting.id, 'removed');
    return c.json({ ok: true });
  });
