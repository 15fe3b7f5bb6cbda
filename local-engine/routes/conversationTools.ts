import { Hono } from 'hono';
import { queryNumber, readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { phrase } from '../base/words/language';
import { nameOf, words, wordsIn } from '../bot/practice/words';
import { compactThread } from '../bot/turn/compact';
import { practices } from '../bot/turn/means';
import { suggestReply } from '../bot/turn/suggestReply';
import type { ApiEnv, Workspace } from '../context';
import { findBot } from '../homes/bots/bots';
import { type JobNode, listJobNodes } from '../homes/routines/jobs';
import { hasFeature } from '../homes/settings/storedConfig';
import { exportMarkdown } from '../homes/threads/exportMarkdown';
import { pageOfMessages } from '../homes/threads/messages';
import { findThread, findThreadOfBot } from '../homes/threads/threads';

const LOOK_EVERY = 250;
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

function readJob(w: Workspace, threadId: string, since: number) {
  const nodes = listJobNodes(w, threadId, since);
  const version = nodes.map((node: JobNode) => `${node.id.slice(0, 8)}:${node.status}`).join(' ');
  const needsInput = nodes
    .filter((node) => node.status === 'needs_input')
    .map(({ id }) => ({ id }));
  return { since, version: version || 'none', nodes: nodes.slice(-100), needsInput };
}

/** To whoever tries the words of the practice bot, one that this conversation has not seen yet. */
function suggestNext(w: Workspace, threadId: string): string {
  const { messages } = pageOfMessages(w, threadId, 100);
  const asked = messages.filter(({ role }) => role === 'user').flatMap(({ text }) => wordsIn(text));
  const next = asked.length > 0 && words.find((word) => !asked.includes(word));
  return next ? `${nameOf(w, next)}: ${phrase(w, next.about)}` : '';
}

export const conversationTools = new Hono<ApiEnv>()
  .get('/threads/:threadId/job', async (c) => {
    const w = c.var.workspace;
    const { id } = findThread(w, c.req.param('threadId'));
    const since = Number(c.req.query('since')) || 0;
    const known = c.req.query('version');
    const end = Date.now() + Math.min(Number(c.req.query('wait')) || 0, 30_000);
    let job = readJob(w, id, since);
    while (job.version === known && Date.now() < end && !c.req.raw.signal.aborted) {
      await wait(LOOK_EVERY);
      job = readJob(w, id, since);
    }
    return c.json(job);
  })
  .post('/threads/:threadId/compact', async (c) => {
    const w = c.var.workspace;
    const { id } = findThread(w, c.req.param('threadId'));
    if (w.turns.of(id)) {
      throw new Refusal(409, 'thread_busy', 'Wait for the reply to finish and try again.');
    }
    await compactThread(w, id);
    return c.json({ ok: true });
  })
  .post('/suggested-reply', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const botId = input.text('botId');
    const { id } = findThreadOfBot(w, botId, input.text('threadId'));
    if (!hasFeature(w, 'suggestedReplies')) return c.json({ text: '' });
    const isPracticing = practices({ w, botId, threadId: id });
    return c.json({ text: isPracticing ? suggestNext(w, id) : await suggestReply(w, id) });
  })
  .get('/tolva-export/thread/:threadId', (c) => {
    const w = c.var.workspace;
    const thread = findThread(w, c.req.param('threadId'));
    const days = c.req.query('days') === 'all' ? null : queryNumber(c, 'days', 30, 365);
    const name = `${findBot(w, thread.botId).settings.name}, ${thread.title}.md`;
    return c.body(exportMarkdown(w, thread, days), 200, {
      'content-type': 'text/markdown; charset=utf-8',
      'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
    });
  });
