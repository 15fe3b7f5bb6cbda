import { hashAction } from '../../base/hashAction';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { MessageParts, MessageRecord, ToolCall } from '../../wire';
import { requireMessage } from './messages';
import { isApprovedCall } from './threadContext';
import { requireThread, type Thread } from './threads';

/**
 * What has happened outside of the words of a chat. `begun`: the user has said yes to a call, or one
 * that needs no yes has started, and its result has not come yet. `done` and `failed`: the bot has
 * tried to change something, or has run a call that the user had approved. `decided`: the user has
 * given another answer to a card. `undone`: the user has undone what the message shows as done. The
 * message has the details.
 */
export type DeedKind = 'begun' | 'done' | 'failed' | 'decided' | 'undone';

/** A chat and all of its copies share one list of deeds. Its name is the id of the first chat. */
export const familyOf = ({ id, settings }: Pick<Thread, 'id' | 'settings'>): string =>
  settings.family ?? id;

interface DeedRow {
  threadId: string;
  messageId: string;
  what: DeedKind;
  at: number;
  /** The hash of what counts as done. What failed or was undone has none. */
  action: string | null;
}

function insertDeed(w: Workspace, { threadId, messageId, what, at, action }: DeedRow): void {
  w.db.run(
    `INSERT INTO deeds (id, accountId, family, threadId, messageId, what, at, action)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    newId(),
    w.accountId,
    familyOf(requireThread(w, threadId)),
    threadId,
    messageId,
    what,
    at,
    action,
  );
}

/** Returns the row of a deed that has begun in a thread. Its calls run in the order of their yeses. */
const findBegun = (w: Workspace, threadId: string, action: string | null): number | undefined =>
  w.db.first<{ seq: number }>(
    `SELECT seq FROM deeds WHERE family = ? AND action = ? AND threadId = ? AND what = 'begun'
      ORDER BY seq LIMIT 1`,
    familyOf(requireThread(w, threadId)),
    action,
    threadId,
  )?.seq;

/** Lets a call count from its start, unless it does since the user has said yes to it. */
export function beginDeed(w: Workspace, threadId: string, call: ToolCall): void {
  const action = hashAction({ call });
  // The call has no message yet.
  const { leafId: messageId } = requireThread(w, threadId);
  if (!messageId || findBegun(w, threadId, action) !== undefined) return;
  insertDeed(w, { threadId, messageId, what: 'begun', at: w.clock.now(), action });
}

export function addDeed(
  w: Workspace,
  threadId: string,
  messageId: string,
  what: DeedKind = 'done',
): void {
  const message = requireMessage(w, threadId, messageId);
  // The clock may have been set back since the message was written.
  const deed = { threadId, messageId, what, at: Math.max(w.clock.now(), message.at) };
  if (what === 'undone') w.db.run('UPDATE deeds SET action = NULL WHERE messageId = ?', messageId);
  const action = what === 'undone' || what === 'decided' ? null : hashAction(message);
  const counted = what === 'failed' ? null : action;
  const begun = what === 'begun' ? undefined : findBegun(w, threadId, action);
  if (begun !== undefined) {
    const sql = 'UPDATE deeds SET messageId = ?, what = ?, action = ? WHERE seq = ?';
    w.db.run(sql, messageId, what, counted, begun);
  }
  // What has begun before counts from then on. This row is only the news of its result.
  insertDeed(w, { ...deed, action: begun === undefined ? counted : null });
}

export interface SameDeed {
  id: string;
  threadId: string;
  /** The message that shows the result, if there is one yet. */
  messageId: string;
  what: DeedKind;
  at: number;
}

/** Returns the last deed of the family that has done the same, if it came after the given one. */
export const findSameDeed = (
  w: Workspace,
  threadId: string,
  message: Pick<MessageParts, 'call' | 'card'>,
  after = '',
): SameDeed | undefined =>
  w.db.first<SameDeed>(
    `SELECT id, threadId, messageId, what, at FROM deeds
      WHERE accountId = ?1 AND family = ?2 AND action = ?3
        AND seq > IFNULL((SELECT seq FROM deeds WHERE id = ?4), 0)
      ORDER BY seq DESC LIMIT 1`,
    w.accountId,
    familyOf(requireThread(w, threadId)),
    hashAction(message),
    after,
  );

const mutationDeeds: Record<string, DeedKind> = {
  succeeded: 'done',
  uncertain: 'done',
  rejected_remote: 'failed',
};

/** Adds the user's answer to a question. */
export function addAnswerDeed(w: Workspace, threadId: string, question: MessageRecord): void {
  const { id, call, card, mutation } = question;
  const isApplied = !call && card?.answered === 'Allow';
  const answer = call && isApprovedCall(question) ? 'begun' : isApplied ? 'done' : 'decided';
  addDeed(w, threadId, id, mutationDeeds[mutation?.state ?? ''] ?? answer);
}

/** Lists the steps that the user undoes with a card: its own, or all of a turn that changed data. */
function listUndone(w: Workspace, threadId: string, { id, card, turnId }: MessageRecord) {
  const sql = card?.dataRequest
    ? `SELECT DISTINCT messages.id, messages.threadId FROM messages JOIN deeds ON messageId = messages.id
        WHERE what = 'done' AND turnId = ?1 AND messages.threadId = ?2
          AND record ->> '$.call.name' GLOB 'data_*'`
    : 'SELECT id, threadId FROM messages WHERE id = ?1 AND accountId = ?2';
  const values = card?.dataRequest ? [turnId ?? '', threadId] : [card?.stepId ?? id, w.accountId];
  const steps = w.db.all<{ id: string; threadId: string }>(sql, ...values);
  return steps.length > 0 ? steps : [{ id, threadId }];
}

/** Adds that the user has undone what a card shows. */
export function addUndoneDeeds(w: Workspace, threadId: string, message: MessageRecord): void {
  for (const step of listUndone(w, threadId, message)) addDeed(w, step.threadId, step.id, 'undone');
}
