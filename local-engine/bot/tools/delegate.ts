/*
 * Lets the turn of one bot hand a task to another and wait for the result. `delegate` creates a
 * thread for the helper and keeps two records of its progress in step: the `handoff` on a message
 * in the asking thread, and a pair of job nodes. It then follows the helper from turn to turn
 * until no question to the user is open. `endDelegations` does the tidying up from the database
 * alone, for turns that were interrupted.
 */
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { HandoffRecord } from '../../wire';
import { type Bot, publishBot, requireBot } from '../../workspaces/bots/bots';
import { addJobNode, cancelJobNodes, changeJobNode } from '../../workspaces/bots/delegatedJobs';
import { addMessage, changeMessage, listMessagesTo } from '../../workspaces/threads/messages';
import { createThread, requireThread } from '../../workspaces/threads/threads';
import { listOpenRequests } from '../../workspaces/threads/userRequests';
import { withdrawRequests } from '../approvals/decide';
import { actsWithoutAsking } from '../approvals/requestApproval';
import type { Turn, TurnOutcome } from '../turn/turn';

/**
 * Shared by both ways of ending early, so the user reads the same reason in either case.
 */
const STOPPED = 'The work was stopped.';

export interface DelegatedTask {
  helper: Bot;
  title: string;
  request: string;
  /** Starts the other bot in the thread that was created for the task. */
  start: (threadId: string) => Turn;
}

/**
 * `delegate` returns the answer without posting it. The caller runs `storeAnswer` when the message
 * should appear, which lets it come after the call that asked for it.
 */
interface DelegatedOutcome extends TurnOutcome {
  /** Stores the answer with its files in the conversation. */
  storeAnswer: () => void;
}

/** Gives a task to another bot, waits for its answer and returns it. */
export async function delegate(turn: Turn, task: DelegatedTask): Promise<DelegatedOutcome> {
  const { w, botId, threadId } = turn;
  const { helper, title, request } = task;
  const { name } = helper.settings;
  const from = { name: requireBot(w, botId).settings.name };
  const ownSettings = requireThread(w, threadId).settings;
  // The other bot must know whether a user is present. It must also not get more rights than the
  // bot that asks it.
  const settings = {
    automation: ownSettings.automation,
    askedFrom: [threadId, ...(ownSettings.askedFrom ?? [])],
    ...(!actsWithoutAsking(turn) && { approvalMode: 'ask' as const }),
  };
  // `askedFrom` lists the nearest asker first: if T2 was itself asked from T1, a task given by T2
  // gets `[T2, T1]`. `approvalMode` is left out if the asking turn acts without asking, so nothing
  // is overridden then.
  const thread = createThread(w, { botId: helper.id, title, settings });
  const threadRef = { botId: helper.id, threadId: thread.id, title };
  let handoff: HandoffRecord = { id: newId(), state: 'working', at: w.clock.now() };
  const sent = turn.post({ text: '', threadRef, handoff });
  const root = { botId, botName: from.name, threadId, status: 'waiting' } as const;
  const part = { botId: helper.id, botName: name, threadId: thread.id, status: 'running' } as const;
  // Both nodes belong to the asking thread. This one must exist first, as the helper's node names
  // it as its parent.
  const asker = addJobNode(w, threadId, root);
  let worker = addJobNode(w, threadId, { ...part, parentId: asker.id });
  // Stored before the helper starts, so that its first turn finds the request in the thread.
  addMessage(w, thread.id, { role: 'bot', from, text: request });

  // Changes the handoff, the job node and the message together. The full handoff is kept here and
  // written anew, so a partial change doesn't lose the other fields.
  const update = (change: Partial<HandoffRecord>, job: Partial<typeof worker>) => {
    handoff = { ...handoff, ...change };
    worker = changeJobNode(w, worker, job);
    changeMessage(w, threadId, sent.id, () => ({ handoff }));
  };
  // A failure keeps its whole text in `why`, while the job node gets at most 240 characters.
  // `waitingOn` is cleared, as the helper may have been waiting until now.
  const finish = (state: 'done' | 'failed', outcome: string) => {
    const why = state === 'failed' ? outcome : undefined;
    const status = state === 'done' ? 'completed' : 'failed';
    const finishedAt = w.clock.now();
    update(
      { state, why, waitingOn: undefined },
      { status, outcome: outcome.slice(0, 240), finishedAt },
    );
  };

  let work = task.start(thread.id);
  publishBot(w, helper.id, thread.id);
  turn.waitForTeammates(true);
  try {
    let outcome = await turn.until(work.done);
    // If the other bot asks the user something, wait for its next turn, which starts with the
    // decision.
    while (outcome.state === 'done' && listOpenRequests(w, thread.id).length > 0) {
      update({ state: 'waiting', waitingOn: { kind: 'person' } }, { status: 'needs_input' });
      // The next turn may have begun already, and waiting for a new one would miss it. So the
      // running turn is looked up first.
      const next = w.turns.get(thread.id) ?? (await turn.until(w.turns.waitForNext(thread.id)));
      if (!next) {
        outcome = { state: 'broken', text: 'Nobody answered its question.' };
        break;
      }
      // `work` has to follow the current turn, because the `catch` below stops whatever it holds.
      work = next;
      update({ state: 'working', waitingOn: undefined }, { status: 'running' });
      outcome = await turn.until(work.done);
    }
    const ok = outcome.state === 'done';
    // A successful answer may be empty and stays so. A failed one without a text gets a reason,
    // such as "Nora was stopped."
    const output = outcome.text || (ok ? '' : `${name} was stopped.`);
    finish(ok ? 'done' : 'failed', output);
    turn.waitForTeammates(false);
    // The asking bot's node is completed even if the helper failed: it has an outcome and its turn
    // goes on.
    changeJobNode(w, asker, { status: 'completed', finishedAt: w.clock.now() });
    const tool = { name: 'coordinate_bots', ok, output };
    const roomRequest = { id: handoff.id, phase: 'result' } as const;
    const attachments = ok ? listAttachments(w, thread.id) : [];
    const answer = { text: '', from: { name }, threadRef, roomRequest, tool };
    const storeAnswer = () => {
      turn.post({ ...answer, ...(attachments.length > 0 && { attachments }) });
    };
    return { ...outcome, text: output, storeAnswer };
  } catch (error) {
    // The helper is stopped before its open questions are withdrawn, so that none is left for the
    // user to answer. The error is then passed on, and no outcome is returned.
    work.stop();
    withdrawRequests(w, thread.id);
    finish('failed', STOPPED);
    changeJobNode(w, asker, { status: 'cancelled', finishedAt: w.clock.now() });
    if (!turn.signal.aborted) turn.waitForTeammates(false);
    throw error;
  }
}

function listAttachments(w: Workspace, threadId: string) {
  // A thread without a leaf has no messages yet, and so no attachments.
  const { leafId } = requireThread(w, threadId);
  const messages = leafId ? listMessagesTo(w, threadId, leafId) : [];
  return messages.flatMap(({ attachments = [] }) => attachments);
}

/**
 * Marks the delegated tasks of an interrupted turn as failed, and withdraws what the other bots have
 * asked the user for them.
 */
export function endDelegations(w: Workspace, threadId: string, turnId: string): void {
  cancelJobNodes(w, threadId);
  // Handoffs that are already done or failed don't match, so their outcome is kept.
  const open = w.db.all<{ id: string }>(
    `SELECT id FROM messages WHERE accountId = ? AND threadId = ? AND turnId = ?
      AND record ->> '$.handoff.state' IN ('working', 'waiting')`,
    w.accountId,
    threadId,
    turnId,
  );
  for (const { id } of open) {
    // Returns the changed message, whose `threadRef` leads to the helper's thread with the open
    // questions.
    const { threadRef } = changeMessage(w, threadId, id, ({ handoff }) => ({
      handoff: handoff && { ...handoff, state: 'failed', why: STOPPED, waitingOn: undefined },
    }));
    if (threadRef) withdrawRequests(w, threadRef.threadId);
  }
}
