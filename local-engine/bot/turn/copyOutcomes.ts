import { newId } from '../../base/ids';
import { createPacer } from '../../base/letOthersPass';
import type { Workspace } from '../../context';
import type { MessageRecord, ToolCall } from '../../wire';
import { readOtherVersions } from '../../workspaces/threads/earlierVersions';
import {
  findApprovedCalls,
  findOutcome,
  isCallRequest,
} from '../../workspaces/threads/threadContext';
import type { Thread } from '../../workspaces/threads/threads';
import { closeRequestParts } from '../approvals/decide';
import type { DecisionTurns } from './decisionTurns';
import { describeDecision, OPEN_IN_ORIGINAL } from './describeDecision';
import { addLateDecisions } from './lateDecisions';
import { shorten } from './shorten';

/** A part of a conversation that was copied into another thread. */
export interface CopiedBranch {
  thread: Thread;
  copyId: string;
  /** The original messages, without their texts and results. */
  messages: MessageRecord[];
  /** The ids of the copies, by the id of the original. */
  ids: Map<string | null | undefined, string>;
  /** The turns of the original that continue after a decision, and the ids of their copies. */
  turns: DecisionTurns;
  turnIds: Map<string | null | undefined, string>;
}

const MAX_LENGTH = 1000;

const shortenOutput = ({ tool, ...message }: MessageRecord): MessageRecord =>
  tool
    ? { ...message, tool: { ...tool, output: shorten(tool.output ?? '', MAX_LENGTH) } }
    : message;

/**
 * Stores with the copied messages what the bot has done about them outside of the copied branch:
 * after its last message, or in other versions. Otherwise it would do that again in the copy.
 */
export async function copyOutcomes(
  w: Workspace,
  { thread, messages, ids, turns }: CopiedBranch,
): Promise<void> {
  const pace = createPacer();
  const versions = readOtherVersions(w, thread.id, messages);
  await pace();
  const { done } = findApprovedCalls(messages);
  const last = messages.at(-1);
  const wholeTurns = new Set(messages.map(({ turnId }) => turnId));
  wholeTurns.delete(last?.turnId);

  const stored = new Set<string>();
  /**
   * Returns the rest of the last answer, and all that the bot went on to do after decisions about
   * copied questions.
   */
  const readFurtherWork = (): MessageRecord[] => {
    const next = messages.flatMap(({ id, call }) => (call && turns.findTurnId(id)) ?? []);
    const further = new Set([last?.turnId ?? '', ...next.filter((one) => !wholeTurns.has(one))]);
    const work = [...further].flatMap((turnId) => turns.readWork(turnId));
    return [...new Map(work.map((one) => [one.id, one])).values()].map(shortenOutput);
  };
  const readElsewhere = (message: MessageRecord): MessageRecord[] => {
    const { id, role, kind, call } = message;
    if (role === 'user') return versions.get(id)?.messages ?? [];
    if (call && kind !== 'activity')
      return wholeTurns.has(turns.findTurnId(id)) ? [] : turns.readOutcomes(message);
    return message === last ? readFurtherWork().filter((one) => !stored.has(one.id)) : [];
  };
  for (const message of messages) {
    await pace();
    // A copy of a copy has them already.
    if (message.role === 'bot' && message.elsewhere) continue;
    const elsewhere = readElsewhere(message).filter(({ id }) => !ids.has(id));
    const asked = message.card ?? message.ownerAsked?.card;
    const isNotDone = asked && isCallRequest(asked) && !done.has(message);
    if (elsewhere.length === 0 && !isNotDone) continue;
    for (const { id } of elsewhere) stored.add(id);
    const closed = elsewhere.map(({ elsewhere: _, ...one }) => ({
      ...one,
      ...closeRequestParts(w, one),
    }));
    w.db.run(
      "UPDATE messages SET record = json_set(record, '$.elsewhere', json(?)) WHERE id = ?",
      JSON.stringify(closed),
      ids.get(message.id) ?? '',
    );
  }
}

/** Returns the messages that the summary covers, if the copy has all of them. */
const getSummarized = ({ thread, messages }: CopiedBranch): MessageRecord[] =>
  messages.slice(0, messages.findIndex(({ id }) => id === thread.settings.contextFrom) + 1);

/**
 * Copies the turns that continue after a decision, so that the model reads late decisions in the
 * copy where it has read them in the original.
 */
export function copyDecisionTurns(w: Workspace, copied: CopiedBranch): void {
  const { copyId, messages, ids, turns, turnIds } = copied;
  const copiedTurns = new Set<string | null | undefined>(messages.map(({ turnId }) => turnId));
  const summarized = new Set<string | null>(getSummarized(copied).map(({ id }) => id));
  summarized.delete(copied.thread.settings.contextFrom ?? null);
  for (const { questionId, turnId, afterId, startedAt } of turns.list()) {
    const [messageId, requestId] = [ids.get(questionId), newId()];
    if (!messageId || !copiedTurns.has(turnId) || summarized.has(afterId)) continue;
    w.db.run(
      `INSERT INTO requests (id, accountId, botId, threadId, messageId, kind, state)
        SELECT ?, accountId, botId, ?, ?, kind, 'closed' FROM requests WHERE messageId = ?`,
      requestId,
      copyId,
      messageId,
      questionId,
    );
    w.db.run(
      `INSERT INTO turns (id, accountId, botId, threadId, state, startedAt, endedAt, afterId, requestId)
        SELECT ?, accountId, botId, ?, 'done', ?, endedAt, ?, ? FROM turns WHERE id = ?`,
      turnIds.get(turnId) ?? '',
      copyId,
      startedAt,
      ids.get(afterId) ?? null,
      requestId,
      turnId,
    );
  }
}

const formatOutcome = ({ name, input }: ToolCall, outcome: string): string =>
  `- ${name} ${shorten(JSON.stringify(input), MAX_LENGTH)}: ${shorten(outcome, MAX_LENGTH)}`;

/**
 * Describes what has become of the questions in the summarized part outside of the copied branch.
 */
export function describeSummarizedCalls(w: Workspace, copied: CopiedBranch): string | undefined {
  const { thread, messages } = copied;
  const { contextFrom: from, contextOutcomes } = thread.settings;
  const summarized = getSummarized(copied);
  if (summarized.length === 0) return undefined;
  const open = summarized.flatMap(({ call, card, ownerAsked }) => {
    const asked = card ?? ownerAsked?.card;
    const isOpen = asked && isCallRequest(asked) && !asked.answered && !asked.stopped;
    return call && isOpen ? [formatOutcome(call, OPEN_IN_ORIGINAL)] : [];
  });
  const copiedTurns = new Set(messages.map(({ turnId }) => turnId));
  const decided = addLateDecisions(w, thread.id, { branch: [], from }).flatMap((decision) => {
    const { call, turnId } = decision;
    if (!call || copiedTurns.has(turnId)) return [];
    const output = findOutcome(decision, call.id)?.tool?.output;
    return [formatOutcome(call, output ?? describeDecision(decision) ?? '')];
  });
  return [contextOutcomes ?? [], ...open, ...decided].flat().join('\n') || undefined;
}
