import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { type Bot, findBot, publishBot } from '../../homes/bots/bots';
import { addJobNode, changeJobNode, endJobNodes } from '../../homes/routines/jobs';
import { addMessage, changeMessage, pathTo } from '../../homes/threads/messages';
import { openRequests } from '../../homes/threads/requests';
import { createThread, findThread } from '../../homes/threads/threads';
import { isFree } from '../../people/confirmRights';
import type { HandoffRecord } from '../../wire';
import type { Outcome, Turn } from '../turn/turn';

const STOPPED = 'The work was stopped.';

export interface Task {
  helper: Bot;
  title: string;
  request: string;
  /** Lets the other bot begin, in the thread that was opened for the task. */
  begin: (threadId: string) => Turn;
}

/** Hands a task to another bot, waits for its answer and brings it back. */
export async function delegate(turn: Turn, task: Task): Promise<Outcome> {
  const { w, botId, threadId } = turn;
  const { helper, title, request } = task;
  const { name } = helper.settings;
  const from = { name: findBot(w, botId).settings.name };
  const own = findThread(w, threadId).settings;
  const mayAct = isFree(own.approvalMode ?? findBot(w, botId).settings.approvalMode);
  // Where nobody is there, the other bot must know it too; and nobody borrows rights from another.
  const settings = {
    automation: own.automation,
    ...(!mayAct && { approvalMode: 'ask' as const }),
  };
  const thread = createThread(w, { botId: helper.id, title, settings });
  const threadRef = { botId: helper.id, threadId: thread.id, title };
  let handoff: HandoffRecord = { id: newId(), state: 'working', at: w.clock.now() };
  const sent = turn.post({ text: '', threadRef, handoff });
  const root = { botId, botName: from.name, threadId, status: 'waiting' } as const;
  const part = { botId: helper.id, botName: name, threadId: thread.id, status: 'running' } as const;
  const asker = addJobNode(w, threadId, root);
  let worker = addJobNode(w, threadId, { ...part, parentId: asker.id });
  addMessage(w, thread.id, { role: 'bot', from, text: request });

  const tell = (change: Partial<HandoffRecord>, job: Partial<typeof worker>) => {
    handoff = { ...handoff, ...change };
    worker = changeJobNode(w, worker, job);
    changeMessage(w, threadId, sent.id, () => ({ handoff }));
  };
  const settle = (state: 'done' | 'failed', outcome: string) => {
    const why = state === 'failed' ? outcome : undefined;
    const status = state === 'done' ? 'completed' : 'failed';
    const finishedAt = w.clock.now();
    tell(
      { state, why, waitingOn: undefined },
      { status, outcome: outcome.slice(0, 240), finishedAt },
    );
  };

  let work = task.begin(thread.id);
  publishBot(w, helper.id, thread.id);
  turn.waitForTeammates(true);
  try {
    let outcome = await turn.until(work.done);
    // What the other bot asks of the user comes first: the decision begins its next turn.
    while (outcome.state === 'done' && openRequests(w, thread.id).length > 0) {
      tell({ state: 'waiting', waitingOn: { kind: 'person' } }, { status: 'needs_input' });
      const next = w.turns.of(thread.id) ?? (await turn.until(w.turns.next(thread.id)));
      if (!next) {
        outcome = { state: 'broken', text: 'Nobody answered what it had asked.' };
        break;
      }
      work = next;
      tell({ state: 'working', waitingOn: undefined }, { status: 'running' });
      outcome = await turn.until(work.done);
    }
    const ok = outcome.state === 'done';
    const output = outcome.text || (ok ? '' : `${name} was stopped.`);
    settle(ok ? 'done' : 'failed', output);
    turn.waitForTeammates(false);
    changeJobNode(w, asker, { status: 'completed', finishedAt: w.clock.now() });
    const tool = { name: 'coordinate_bots', ok, output };
    const roomRequest = { id: handoff.id, phase: 'result' } as const;
    const attachments = ok ? filesIn(w, thread.id) : [];
    turn.post({
      text: '',
      from: { name },
      threadRef,
      roomRequest,
      tool,
      ...(attachments.length > 0 && { attachments }),
    });
    return { ...outcome, text: output };
  } catch (error) {
    work.stop();
    settle('failed', STOPPED);
    changeJobNode(w, asker, { status: 'cancelled', finishedAt: w.clock.now() });
    if (!turn.signal.aborted) turn.waitForTeammates(false);
    throw error;
  }
}

function filesIn(w: Workspace, threadId: string) {
  const { leafId } = findThread(w, threadId);
  const messages = leafId ? pathTo(w, threadId, leafId) : [];
  return messages.flatMap(({ attachments = [] }) => attachments);
}

/** Ends what a turn had handed over when its process died. */
export function endDelegations(w: Workspace, threadId: string, turnId: string): void {
  endJobNodes(w, threadId);
  const open = w.db.all<{ id: string }>(
    `SELECT id FROM messages WHERE accountId = ? AND threadId = ? AND turnId = ?
      AND record ->> '$.handoff.state' IN ('working', 'waiting')`,
    w.accountId,
    threadId,
    turnId,
  );
  for (const { id } of open) {
    changeMessage(w, threadId, id, ({ handoff }) => ({
      handoff: handoff && { ...handoff, state: 'failed', why: STOPPED, waitingOn: undefined },
    }));
  }
}
