import type { Workspace } from '../../context';
import type { CardRecord, MessageRecord } from '../../wire';
import { findMessage } from './messages';
import { requireThread } from './threads';

/**
 * Returns the messages of the visible branch from the start of the bot's context on, oldest
 * first.
 */
export const readBranch = (w: Workspace, threadId: string): MessageRecord[] =>
  readBranchAfter(w, threadId, requireThread(w, threadId).settings.contextFrom);

/**
 * Returns the messages of the visible branch from the given one on, also if it has been summarized.
 * Empty if the message is not in the branch.
 */
export function readBranchFrom(w: Workspace, threadId: string, id: string): MessageRecord[] {
  const message = findMessage(w, threadId, id);
  const branch = message ? readBranchAfter(w, threadId, message.parentId) : [];
  return branch[0]?.id === id ? branch : [];
}

/**
 * The queries below go from a message to the first one. They do not sort their rows, because SQLite
 * would copy each long record several times.
 */
const toOldestFirst = (rows: { record: string }[]): MessageRecord[] =>
  rows.reverse().map(({ record }) => JSON.parse(record));

function readBranchAfter(w: Workspace, threadId: string, id?: string | null): MessageRecord[] {
  const { leafId } = requireThread(w, threadId);
  const rows = w.db.all<{ record: string }>(
    `WITH RECURSIVE branch (seq, parentId) AS (
        SELECT seq, parentId FROM messages WHERE id = ?1 AND threadId = ?2 AND id <> ?3
        UNION ALL
        SELECT above.seq, above.parentId FROM branch
          JOIN messages AS above ON above.id = branch.parentId AND above.id <> ?3
      ) SELECT record FROM branch CROSS JOIN messages USING (seq)`,
    leafId,
    threadId,
    id ?? '',
  );
  return toOldestFirst(rows);
}

/** SQL condition for a message in which the bot asks nothing. */
const asksNothing = (record: string): string => {
  const questions = ['card', 'widget', 'secret', 'signIn', 'mutation'];
  return `COALESCE(${questions.map((part) => `${record} -> '${part}'`).join(', ')}) IS NULL`;
};

/**
 * SQL condition for a message that completes the user's request. A failed answer does not, nor
 * does a question of the bot. Copied answers have no turn.
 */
const isFinalAnswer = (record: string): string =>
  `((${record} ->> 'turnTerminal' IS 1 OR ${record} ->> 'saidByModel' IS 1)
    AND ${record} ->> 'turnSucceeded' IS NOT 0 AND ${asksNothing(record)})`;

/**
 * Returns the user's messages up to the given one that had no final answer at that point. If the
 * user wrote on during the last answer, they begin with the first message that it does not answer.
 */
export function readUnansweredMessages(
  w: Workspace,
  threadId: string,
  id: string,
): MessageRecord[] {
  const rows = w.db.all<{ record: string }>(
    `WITH RECURSIVE asked (seq, id, parentId, firstId) AS (
        VALUES (NULL, NULL, ?1, NULL)
        UNION ALL
        SELECT above.seq, above.id, above.parentId, IFNULL(firstId,
            IIF(above.record ->> 'answersEarlier' IS 1 AND ${asksNothing('above.record')},
              above.record ->> 'saidBefore', NULL))
          FROM asked JOIN messages AS above ON above.id = asked.parentId
            AND above.threadId = ?2 AND NOT ${isFinalAnswer('above.record')}
          WHERE firstId IS NULL OR asked.id <> firstId
      ) SELECT record FROM asked CROSS JOIN messages USING (seq) WHERE record ->> 'role' = 'user'`,
    id,
    threadId,
  );
  return toOldestFirst(rows);
}

export interface ThreadContext {
  branch: MessageRecord[];
  /** Id of the last message before the branch, if earlier messages were summarized. */
  from?: string;
  /**
   * `summary` covers the messages up to `from`. `open` contains those of them that still need an
   * answer, and `news` what the bot was told after the summary, but before the next message.
   */
  summary: string;
  open: MessageRecord[];
  news: string;
}

/** Returns the part of a conversation that the bot's model gets. */
export function readThreadContext(w: Workspace, threadId: string): ThreadContext {
  const { leafId, settings } = requireThread(w, threadId);
  const branch = readBranch(w, threadId);
  const from = branch[0] ? branch[0].parentId : leafId;
  // The summary covers the messages up to `contextFrom`. A branch that starts at an earlier
  // message does not use it.
  if (!from || from !== settings.contextFrom) return { branch, summary: '', news: '', open: [] };
  // The summary and the news also cover what was told at these messages.
  const open = readUnansweredMessages(w, threadId, from).map(({ told: _, ...one }) => one);
  const { contextSummary = '', contextOutcomes = '' } = settings;
  return { branch, from, summary: contextSummary, news: contextOutcomes, open };
}

/**
 * Moves an answer that the user has interrupted with a message to its place before that message.
 */
export function orderInterruptedAnswers(branch: MessageRecord[]): MessageRecord[] {
  const ordered: MessageRecord[] = [];
  for (const message of branch) {
    const index = message.saidBefore
      ? ordered.findLastIndex(({ id }) => id === message.saidBefore)
      : -1;
    ordered.splice(index < 0 ? ordered.length : index, 0, message);
  }
  return ordered;
}

/** Whether a card asks the user to approve a tool call, which then runs for the model. */
export const isCallRequest = (card: CardRecord): boolean =>
  // Earlier versions stored paid calls as `paidCall`.
  Boolean(card.serviceCall || card.ownCall || card.serverCall || card.lentCall || card.paidCall);

export const isApprovedCall = ({ card }: MessageRecord): boolean =>
  card?.answered === 'Allow' && isCallRequest(card);

/**
 * Returns the cards whose call the user has approved. A call is done if a later step shows its
 * result, otherwise it is waiting.
 */
export function findApprovedCalls(branch: MessageRecord[]) {
  const done = new Set<MessageRecord>();
  // Some model servers reuse a few ids, so the order of the messages matters.
  const waiting = new Map<string, MessageRecord>();
  for (const message of branch) {
    const { call, kind } = message;
    if (!call) continue;
    const approved = waiting.get(call.id);
    if (isApprovedCall(message)) waiting.set(call.id, message);
    else if (kind === 'activity' && approved) {
      done.add(approved);
      waiting.delete(call.id);
    }
  }
  return { done, waiting: [...waiting.values()] };
}
