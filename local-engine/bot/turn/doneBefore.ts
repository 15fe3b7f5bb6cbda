import { isDeepStrictEqual } from 'node:util';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { CardRecord, MessageRecord, ToolCall } from '../../wire';
import { findRoutine } from '../../workspaces/routines/routines';
import type { RoutineRequest } from '../../workspaces/threads/cardChanges';
import { familyOf } from '../../workspaces/threads/deeds';
import { findMessage } from '../../workspaces/threads/messages';
import { readBranchFrom, readUnansweredMessages } from '../../workspaces/threads/threadContext';
import { requireThread } from '../../workspaces/threads/threads';
import { isInterrupted } from './interruptedCall';
import type { Turn } from './turn';

interface EarlierCall {
  /** Whether the call was cut off, so that nobody knows whether it has changed anything. */
  isUnclear: boolean;
  output: string;
}

type Deed = Pick<MessageRecord, 'call' | 'card'>;
type DoneMessage = Deed & { threadId: string };

const isSame = (one: ToolCall | undefined, { name, input }: ToolCall): boolean =>
  one?.name === name && isDeepStrictEqual(one.input, input);

/** Returns what a card changes itself. Its name may have got a number. */
function getCardChange({ card }: Deed) {
  const { prompt, schedule, isRemoved } = (card?.routineRequest ?? {}) as Partial<RoutineRequest>;
  return schedule && { prompt, schedule, isRemoved };
}

/** Whether two messages stand for the same call, or for the same change of a card without one. */
function isSameDeed(one: Deed, other: Deed): boolean {
  if (one.call || other.call) return other.call !== undefined && isSame(one.call, other.call);
  const change = getCardChange(other);
  return change !== undefined && isDeepStrictEqual(getCardChange(one), change);
}

/** Returns the card on which the user has agreed to a call, which its result does not contain. */
function findCardOfCall(w: Workspace, { threadId, call }: DoneMessage): CardRecord | undefined {
  const row = w.db.first<{ card: string }>(
    `SELECT record -> '$.card' AS card FROM messages
      WHERE threadId = ? AND record ->> '$.call.id' = ? AND record -> '$.card' IS NOT NULL
      ORDER BY seq DESC LIMIT 1`,
    threadId,
    call?.id ?? '',
  );
  return row && JSON.parse(row.card);
}

/**
 * Whether a card asks for something new although the same call was made before: that was for
 * another page in the browser, which calls do not name, or its routine has been deleted since.
 */
function asksForMore(w: Workspace, card: CardRecord | undefined, done: DoneMessage): boolean {
  if (!card?.wish && !card?.routineRequest) return false;
  const agreed = done.card ?? findCardOfCall(w, done);
  const { routineId, isRemoved } = (agreed?.routineRequest ?? {}) as Partial<RoutineRequest>;
  if (routineId && !isRemoved) return !findRoutine(w, routineId);
  return agreed?.wish !== undefined && agreed.wish !== card.wish;
}

interface Place {
  threadId: string;
  branch: MessageRecord[];
  /** The message after which other versions of this chat count. Undefined: all of them. */
  above: MessageRecord | undefined;
  /** The message after which copies of the chat count. */
  question: MessageRecord;
}

/**
 * Returns where copies and other versions of the chat have done the same. Failed and undone calls
 * are left out, and those of the given branch.
 */
function listDoneElsewhere(
  w: Workspace,
  deed: Deed,
  { threadId, branch, above, question }: Place,
): EarlierCall[] {
  const rows = w.db.all<{ threadId: string; record: string }>(
    `SELECT messages.threadId, record FROM deeds
        JOIN messages ON messages.id = messageId AND messages.accountId = deeds.accountId
      WHERE deeds.accountId = ?1 AND family = ?2 AND what = 'done'
        AND messages.seq > IFNULL(IIF(deeds.threadId = ?3,
          (SELECT seq FROM messages WHERE id = ?4),
          (SELECT MIN(seq) FROM messages WHERE id IN (?5, ?6) AND accountId = ?1)), 0)
        AND record ->> '$.call.name' IS ?7 AND NOT EXISTS (
          SELECT 1 FROM deeds AS undo WHERE undo.messageId = messages.id AND undo.what = 'undone'
        ) ORDER BY deeds.seq`,
    w.accountId,
    familyOf(requireThread(w, threadId)),
    threadId,
    above?.id ?? null,
    question.id,
    question.copyOf ?? null,
    deed.call?.name ?? null,
  );
  const known = new Set(branch.flatMap(({ id, copyOf }) => [id, copyOf]));
  return rows.flatMap(({ threadId: chatId, record }) => {
    const message: MessageRecord = JSON.parse(record);
    const { tool, mutation } = message;
    if (known.has(message.id) || !isSameDeed(message, deed)) return [];
    if (asksForMore(w, deed.card, { ...message, threadId: chatId })) return [];
    const isUnclear = isInterrupted(message) || mutation?.state === 'uncertain';
    if (tool?.ok === false && !isUnclear) return [];
    return [{ isUnclear, output: tool?.output || mutation?.outcome || 'Done.' }];
  });
}

/**
 * Returns the same call from another version or a copy of the answer, unless it was undone. Once
 * the bot has made it again in this version, there is none. The card is the one that the user is
 * about to see.
 */
export function findEarlierCall(
  { w, threadId }: Turn,
  call: ToolCall,
  card?: CardRecord,
): EarlierCall | undefined {
  const { leafId } = requireThread(w, threadId);
  const [question] = readUnansweredMessages(w, threadId, leafId ?? '');
  if (!question) return undefined;
  const branch = readBranchFrom(w, threadId, question.id);
  const isMadeAgain = branch.some(
    ({ kind, call: other }) =>
      kind === 'activity' &&
      isSame(other, call) &&
      // Calls of the same response were written before the model could read the first result.
      other?.thought?.answer !== call.thought?.answer,
  );
  if (isMadeAgain) return undefined;
  // Other versions of the question have the same message above them.
  const above = findMessage(w, threadId, question.parentId ?? '');
  return listDoneElsewhere(w, { call, card }, { threadId, branch, above, question }).at(-1);
}

/**
 * Returns the result of what the user was asked about, if a copy or another version of the chat has
 * done the same since.
 */
export function findDoneInCopy(
  w: Workspace,
  threadId: string,
  question: MessageRecord,
): string | undefined {
  // The call for requests of a web page does not contain what is sent.
  if (question.card?.heldRequests) return undefined;
  const branch = readBranchFrom(w, threadId, question.id);
  const place = { threadId, branch, above: question, question };
  const earlier = listDoneElsewhere(w, question, place);
  return earlier.findLast(({ isUnclear }) => !isUnclear)?.output;
}

/** Returns the result of a call that did not run, for the model and for the user. */
export const describeDoneInCopy = (w: Workspace, result: string) => ({
  text: `Not done again, because a copy of this conversation has done it since you asked. Its result was:\n${result}`,
  done: translate(w, 'Already done in a copy of this chat'),
});
