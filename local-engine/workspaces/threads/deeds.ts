import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { isApprovedCall } from './threadContext';
import { requireThread, type Thread } from './threads';

/**
 * What has happened outside of the words of a chat. `done`: the bot has changed something, or has
 * run a call that the user had approved. `decided`: the user has given another answer to a card.
 * `undone`: the user has undone what the message shows as done. The message has the details.
 */
export type DeedKind = 'done' | 'decided' | 'undone';

/** A chat and all of its copies share one list of deeds. Its name is the id of the first chat. */
export const familyOf = ({ id, settings }: Pick<Thread, 'id' | 'settings'>): string =>
  settings.family ?? id;

export function addDeed(
  w: Workspace,
  threadId: string,
  messageId: string,
  what: DeedKind = 'done',
): void {
  w.db.run(
    `INSERT INTO deeds (id, accountId, family, threadId, messageId, what)
      VALUES (?, ?, ?, ?, ?, ?)`,
    newId(),
    w.accountId,
    familyOf(requireThread(w, threadId)),
    threadId,
    messageId,
    what,
  );
}

/** Adds the user's answer to a question. An approved call is added once it has run. */
export function addAnswerDeed(w: Workspace, threadId: string, question: MessageRecord): void {
  const { id, call, card, mutation } = question;
  if (call && isApprovedCall(question)) return;
  const isSent = mutation?.state === 'succeeded' || mutation?.state === 'uncertain';
  const isApplied = !call && card?.answered === 'Allow' && !card.doneInCopy;
  addDeed(w, threadId, id, isSent || isApplied ? 'done' : 'decided');
}

/**
 * Adds that the user has undone what a card shows: its own call, or those of its turn for which a
 * tool has posted it.
 */
export function addUndoneDeeds(w: Workspace, threadId: string, message: MessageRecord): void {
  const { id, call, card, turnId } = message;
  const covered = w.db.all<{ id: string }>(
    `SELECT messages.id FROM messages JOIN deeds ON messageId = messages.id AND what = 'done'
      WHERE turnId = ? AND messages.threadId = ? AND record ->> '$.call.name' GLOB ?`,
    turnId ?? '',
    threadId,
    card?.dataRequest ? 'data_*' : (card?.tool ?? ''),
  );
  const undone = call || covered.length === 0 ? [{ id }] : covered;
  for (const one of undone) addDeed(w, threadId, one.id, 'undone');
}
