import { hashAction } from '../../base/hashAction';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { MessageParts, MessageRecord } from '../../wire';
import { requireMessage } from './messages';
import { isApprovedCall } from './threadContext';
import { requireThread, type Thread } from './threads';

/**
 * What has happened outside of the words of a chat. `done` and `failed`: the bot has tried to change
 * something, or has run a call that the user had approved. `allowed`: the user has said yes to a
 * call, which then runs. `decided`: the user has given another answer to a card. `undone`: the user
 * has undone what the message shows as done. The message has the details.
 */
export type DeedKind = 'allowed' | 'done' | 'failed' | 'decided' | 'undone';

/** A chat and all of its copies share one list of deeds. Its name is the id of the first chat. */
export const familyOf = ({ id, settings }: Pick<Thread, 'id' | 'settings'>): string =>
  settings.family ?? id;

/**
 * Gives the result of a call to the yes that has allowed it, which counts as the deed since it was
 * given. Returns false if the call needed none.
 */
const passToYes = (
  w: Workspace,
  { id, call }: MessageRecord,
  { action, threadId, hasFailed }: { action: string; threadId: string; hasFailed: boolean },
): boolean =>
  w.db.run(
    `UPDATE deeds SET messageId = ?1, action = ?2 WHERE seq = (
      SELECT deeds.seq FROM deeds JOIN messages ON messages.id = messageId
        WHERE deeds.threadId = ?3 AND what = 'allowed' AND action = ?4
          AND record ->> '$.call.id' = ?5 AND record ->> '$.kind' <> 'activity'
        ORDER BY deeds.seq DESC LIMIT 1)`,
    id,
    hasFailed ? null : action,
    threadId,
    action,
    call?.id ?? '',
  ) > 0;

/** Adds a deed. Its `action` says what counts as done: what failed or was undone has none. */
export function addDeed(
  w: Workspace,
  threadId: string,
  messageId: string,
  what: DeedKind = 'done',
): void {
  const message = requireMessage(w, threadId, messageId);
  if (what === 'undone') w.db.run('UPDATE deeds SET action = NULL WHERE messageId = ?', messageId);
  const isTried = what === 'done' || what === 'failed';
  const hasFailed = what === 'failed';
  const action = isTried || what === 'allowed' ? hashAction(message) : null;
  const isKept = action && isTried && passToYes(w, message, { action, threadId, hasFailed });
  w.db.run(
    `INSERT INTO deeds (id, accountId, family, threadId, messageId, what, at, action)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    newId(),
    w.accountId,
    familyOf(requireThread(w, threadId)),
    threadId,
    messageId,
    what,
    // The clock may have been set back since the message was written.
    Math.max(w.clock.now(), message.at),
    isKept || hasFailed ? null : action,
  );
}

export interface SameDeed {
  id: string;
  threadId: string;
  /** The message that shows the result, or else the question to which the user has said yes. */
  messageId: string;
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
    `SELECT id, threadId, messageId, at FROM deeds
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
  const answer = call && isApprovedCall(question) ? 'allowed' : isApplied ? 'done' : 'decided';
  addDeed(w, threadId, id, mutationDeeds[mutation?.state ?? ''] ?? answer);
}

/** Lists the steps that the user undoes with a card: its own, or all of a turn that changed data. */
function listUndone(w: Workspace, threadId: string, { id, card, turnId }: MessageRecord) {
  const sql = card?.dataRequest
    ? `SELECT messages.id, messages.threadId FROM messages JOIN deeds ON messageId = messages.id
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
