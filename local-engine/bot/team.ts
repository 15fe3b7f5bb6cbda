/*
 * Plays a handoff with a fixed task and fixed advice. The asking bot picks a free colleague, opens
 * a thread for it, starts `findPlaces` there and waits for that turn to end, then posts the answer
 * in its own thread. Two job nodes and the handoff on the posted message show the progress, and
 * both ways out of the wait, result or error, have to settle them.
 */
import { newId } from '../ids';
import type { HandoffRecord } from '../wire';
import { type Bot, findBot, listBots, publishBot } from '../workspace/bots';
import { addJobNode, changeJobNode } from '../workspace/jobs';
import { addMessage, changeMessage } from '../workspace/messages';
import { createThread } from '../workspace/threads';
import { phrase } from './language';
import type { Script, Turn } from './turn';

const TASK = 'Find three good places for a picnic';

const places = `The old orchard is the best of them.

1. **The old orchard**: shade, a table, and nobody minds a guitar.
2. **The meadow by the mill**: the finest view, but bring a blanket.
3. **The lake steps**: lovely in the evening, crowded at noon.`;

const findPlaces: Script = async (turn) => {
  const known = await turn.runTool({
    name: 'session_search',
    detail: 'picnic',
    takes: 1800,
    work: () => {
      const { w } = turn;
      // Counts over the whole account, not just this thread.
      const sql =
        "SELECT COUNT(*) AS count FROM messages WHERE accountId = ? AND record LIKE '%picnic%'";
      return `${w.db.first<{ count: number }>(sql, w.accountId)?.count ?? 0} messages speak of it`;
    },
  });
  const { w } = turn;
  const search = phrase(w, 'I looked through our conversations first: {known}.', { known });
  return { text: `${phrase(w, places)}\n\n${search}` };
};

const colleagueOf = ({ w, botId }: Turn): Bot | undefined =>
  listBots(w).find(({ id, threadId, settings }) => {
    // Free means that no turn runs in the bot's own `threadId`; a turn in another of its threads
    // is not noticed.
    return id !== botId && !settings.hidden && !w.turns.of(threadId);
  });

/** Hands a task to another bot, waits for its answer and brings it back. */
export const askTeammate: Script = async (turn) => {
  const { w, botId, threadId } = turn;
  const me = findBot(w, botId);
  const helper = colleagueOf(turn);
  if (!helper) {
    return { text: 'There is no colleague free to help. Create a second bot and ask me again.' };
  }
  const { name } = helper.settings;
  await turn.runTool({ name: 'coordinate_bots', detail: name, work: () => `${name} takes it.` });

  const title = phrase(w, TASK);
  const thread = createThread(w, { botId: helper.id, title });
  const threadRef = { botId: helper.id, threadId: thread.id, title };
  const handoff: HandoffRecord = { id: newId(), state: 'working', at: w.clock.now() };
  const sent = turn.post({ text: '', threadRef, handoff });
  const root = { botId, botName: me.settings.name, threadId, status: 'waiting' } as const;
  const part = { botId: helper.id, botName: name, threadId: thread.id, status: 'running' } as const;
  // The asker's node comes first because the worker's node needs its id as parent.
  let asker = addJobNode(w, threadId, root);
  const worker = addJobNode(w, threadId, { ...part, parentId: asker.id });

  const request = `${TASK}, please. Shade would be good, and a view would be better.`;
  // The request is stored before the turn begins, so that it stands above the helper's answer.
  addMessage(w, thread.id, { role: 'bot', from: { name: me.settings.name }, text: request });
  const work = w.turns.begin(w, helper.id, thread.id, findPlaces);
  publishBot(w, helper.id, thread.id);
  turn.waitForTeammates(true);

  // Brings the worker's node and the handoff to the same end. The node gets at most 240 characters
  // of the outcome, while a failure keeps its full text in `why`. Spreading `handoff` preserves
  // its id and start time.
  const settle = (state: 'done' | 'failed', outcome: string) => {
    const finishedAt = w.clock.now();
    const status = state === 'done' ? 'completed' : 'failed';
    changeJobNode(w, worker, { status, outcome: outcome.slice(0, 240), finishedAt });
    const why = state === 'failed' ? outcome : undefined;
    changeMessage(w, threadId, sent.id, () => ({ handoff: { ...handoff, state, why } }));
  };
  try {
    // A helper that ends without finishing is a result, not an exception: any state but 'done'
    // settles the handoff as failed, yet the asker's own node still completes.
    const { state, text } = await turn.until(work.done);
    const ok = state === 'done';
    settle(ok ? 'done' : 'failed', ok ? text : `${name} was stopped.`);
    turn.waitForTeammates(false);
    // Keeps the changed node, so that the catch block works from its current state if the post
    // below throws.
    asker = changeJobNode(w, asker, { status: 'completed', finishedAt: w.clock.now() });
    const tool = { name: 'coordinate_bots', ok, output: text };
    const roomRequest = { id: handoff.id, phase: 'result' } as const;
    turn.post({ text: '', from: { name }, threadRef, roomRequest, tool });
    const outcome = ok
      ? 'I asked {name}, and the advice is clear: take **the old orchard**.'
      : '{name} could not finish. Ask me again, and I try once more.';
    return { text: phrase(w, outcome, { name }) };
  } catch (error) {
    // The helper may still be working when the wait breaks off, so its turn is stopped before the
    // records are closed. The error is thrown on, so that the asker's turn does not end with an
    // answer.
    work.stop();
    settle('failed', 'The work was stopped.');
    changeJobNode(w, asker, { status: 'cancelled', finishedAt: w.clock.now() });
    throw error;
  }
};
