/*
 * Answers requests that work on a conversation as a whole: following its delegated jobs,
 * compacting it, suggesting the user's next message and exporting it as Markdown. The handlers
 * look up the thread in the caller's workspace before they do their work. Jobs are followed by
 * long polling: `readJob` sums up the state in a version text, the client sends that text back,
 * and the reply is held until the text differs or the waiting time is over.
 */
import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { queryNumber, readInput } from '../base/http/input';
import { findKeywords, getKeywordName, keywords } from '../bot/practice/keywords';
import { compactThread } from '../bot/turn/compactConversation';
import { suggestReply } from '../bot/turn/suggestReply';
import { usesPracticeBot } from '../bot/turn/turnResources';
import type { ApiEnv, Workspace } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import { type JobNode, listJobNodes } from '../workspaces/bots/delegatedJobs';
import { hasFeature } from '../workspaces/settings/storedConfig';
import { exportMarkdown } from '../workspaces/threads/exportMarkdown';
import { listMessages } from '../workspaces/threads/messages';
import { getShownTitle, requireThread, requireThreadOfBot } from '../workspaces/threads/threads';
import { hideVaultValues } from '../workspaces/vault/secrets';

const POLL_INTERVAL = 250;
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

function readJob(w: Workspace, threadId: string, since: number) {
  const nodes = listJobNodes(w, threadId, since);
  // The version changes when a job appears, disappears or gets another status. A job `a1b2c3d4e5`
  // that needs input becomes `a1b2c3d4:needs_input`. Other changes to a job do not wake a waiting
  // client.
  const version = nodes.map((node: JobNode) => `${node.id.slice(0, 8)}:${node.status}`).join(' ');
  const needsInput = nodes
    .filter((node) => node.status === 'needs_input')
    .map(({ id }) => ({ id }));
  // `needsInput` was collected before the cut to the last 100 jobs. Of 130 jobs the first 30 are
  // left out of `nodes`, but one of them that waits for input is still reported.
  return { since, version: version || 'none', nodes: nodes.slice(-100), needsInput };
}

/**
 * Suggests a practice task that the user has not tried in this conversation. Returns an empty
 * text if the user has not tried any yet.
 */
function suggestPracticeTask(w: Workspace, threadId: string): string {
  const { messages } = listMessages(w, threadId, 100);
  const usedWords = messages
    .filter(({ role }) => role === 'user')
    .flatMap(({ text }) => findKeywords(text));
  // Takes the first unused keyword in the order of the list. Both no used keyword and no unused
  // one end in the empty text.
  const next = usedWords.length > 0 && keywords.find((word) => !usedWords.includes(word));
  return next ? getKeywordName(w, next) : '';
}

export const conversationTools = new Hono<ApiEnv>()
  .get('/threads/:threadId/job', async (c) => {
    const w = c.var.workspace;
    const { id } = requireThread(w, c.req.param('threadId'));
    const since = Number(c.req.query('since')) || 0;
    const knownVersion = c.req.query('version');
    // A `wait` of 60000 is cut to 30 seconds. A missing or unreadable one counts as 0, so the jobs
    // are read once.
    const end = Date.now() + Math.min(Number(c.req.query('wait')) || 0, 30_000);
    let job = readJob(w, id, since);
    // A client that sends no version gets its answer at once, since undefined never equals a
    // version. The abort check ends the polling when the client has gone.
    while (job.version === knownVersion && Date.now() < end && !c.req.raw.signal.aborted) {
      await wait(POLL_INTERVAL);
      job = readJob(w, id, since);
    }
    return c.json(job);
  })
  .post('/threads/:threadId/compact', async (c) => {
    const w = c.var.workspace;
    const { id } = requireThread(w, c.req.param('threadId'));
    // A running turn is refused first, so compacting does not start while a reply is being
    // written.
    if (w.turns.get(id)) {
      throw new ApiError(409, 'thread_busy', 'Wait for the reply to finish and try again.');
    }
    await compactThread(w, id);
    return c.json({ ok: true });
  })
  .post('/suggested-reply', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const botId = input.text('botId');
    const { id } = requireThreadOfBot(w, botId, input.text('threadId'));
    if (!hasFeature(w, 'suggestedReplies')) return c.json({ text: '' });
    const isPracticing = usesPracticeBot({ w, botId, threadId: id });
    return c.json({ text: isPracticing ? suggestPracticeTask(w, id) : await suggestReply(w, id) });
  })
  .get('/tolva-export/thread/:threadId', async (c) => {
    const w = c.var.workspace;
    const thread = requireThread(w, c.req.param('threadId'));
    const days = c.req.query('days') === 'all' ? null : queryNumber(c, 'days', 30, 365);
    const botName = requireBot(w, thread.botId).settings.name;
    // Bot names and titles may contain vault values, so these are hidden before the name goes into
    // the header.
    const name = hideVaultValues(w, `${botName}, ${getShownTitle(w, thread)}.md`);
    return c.body(await exportMarkdown(w, thread, days), 200, {
      'content-type': 'text/markdown; charset=utf-8',
      'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
    });
  });
