import type { Workspace } from '../../context';
import type { CardRecord, MessageRecord } from '../../wire';
import { findThread } from './threads';

/** The branch being shown, back to where the bot's context begins; oldest first. */
export function readBranch(w: Workspace, threadId: string): MessageRecord[] {
  const { leafId, settings } = findThread(w, threadId);
  const rows = w.db.all<{ record: string }>(
    `WITH RECURSIVE branch (parentId, record, depth) AS (
        SELECT parentId, record, 0 FROM messages WHERE id = ?1 AND threadId = ?2 AND id <> ?3
        UNION ALL
        SELECT above.parentId, above.record, depth + 1 FROM branch
          JOIN messages AS above ON above.id = branch.parentId AND above.id <> ?3
      ) SELECT record FROM branch ORDER BY depth DESC`,
    leafId,
    threadId,
    settings.contextFrom ?? '',
  );
  return rows.map(({ record }) => JSON.parse(record));
}

/** Whether a record ends what the user has asked for: it is no answer when it broke off or asks. */
const isAnswer = (record: string): string => {
  const questions = ['card', 'widget', 'secret', 'signIn', 'mutation'];
  return `(${record} ->> 'turnTerminal' IS 1 AND ${record} ->> 'turnSucceeded' IS NOT 0
    AND COALESCE(${questions.map((part) => `${record} -> '${part}'`).join(', ')}) IS NULL)`;
};

/** What the user had asked for, and nobody had answered, where a message stands. */
function readOpenQuestions(w: Workspace, threadId: string, id: string): MessageRecord[] {
  const rows = w.db.all<{ record: string }>(
    `WITH RECURSIVE asked (parentId, record, depth) AS (
        SELECT parentId, record, 0 FROM messages
          WHERE id = ?1 AND threadId = ?2 AND NOT ${isAnswer('record')}
        UNION ALL
        SELECT above.parentId, above.record, depth + 1 FROM asked
          JOIN messages AS above ON above.id = asked.parentId AND NOT ${isAnswer('above.record')}
      ) SELECT record FROM asked WHERE record ->> 'role' = 'user' ORDER BY depth DESC`,
    id,
    threadId,
  );
  return rows.map(({ record }) => JSON.parse(record));
}

export interface Context {
  branch: MessageRecord[];
  /** The message before it, if the bot's context does not begin with the conversation. */
  from?: string;
  /** What was said up to there, and what of it the user still waits for. */
  summary: string;
  open: MessageRecord[];
}

/** All that a bot knows of a conversation. */
export function readContext(w: Workspace, threadId: string): Context {
  const { leafId, settings } = findThread(w, threadId);
  const branch = readBranch(w, threadId);
  const from = branch[0] ? branch[0].parentId : leafId;
  // A branch that parts from the others above that message has nothing to do with it.
  if (!from || from !== settings.contextFrom) return { branch, summary: '', open: [] };
  const open = readOpenQuestions(w, threadId, from);
  return { branch, from, summary: settings.contextSummary ?? '', open };
}

/** Puts what a bot was still saying when the user went on in front of what they said. */
export function inOrderOfTalk(branch: MessageRecord[]): MessageRecord[] {
  const ordered: MessageRecord[] = [];
  for (const message of branch) {
    const place = message.saidBefore
      ? ordered.findLastIndex(({ id }) => id === message.saidBefore)
      : -1;
    ordered.splice(place < 0 ? ordered.length : place, 0, message);
  }
  return ordered;
}

/** Whether a card asks for a call, which is run for the model with the user's yes. */
export const asksForCall = (card: CardRecord): boolean =>
  // The last one is how cards for paid calls were kept once.
  Boolean(card.serviceCall || card.ownCall || card.serverCall || card.lentCall || card.paidCall);

export const isAllowedCall = ({ card }: MessageRecord): boolean =>
  card?.answered === 'Allow' && asksForCall(card);

/** The cards whose call the user has allowed: those that were done since, as a step below them
 * tells, and those that still wait for it. */
export function findAllowed(branch: MessageRecord[]) {
  const done = new Set<MessageRecord>();
  // Some servers use the same few ids again and again, so the order counts.
  const waiting = new Map<string, MessageRecord>();
  for (const message of branch) {
    const { call, kind } = message;
    if (!call) continue;
    const allowed = waiting.get(call.id);
    if (isAllowedCall(message)) waiting.set(call.id, message);
    else if (kind === 'activity' && allowed) {
      done.add(allowed);
      waiting.delete(call.id);
    }
  }
  return { done, waiting: [...waiting.values()] };
}
