import { isDeepStrictEqual } from 'node:util';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { MessageRecord, ToolCall } from '../../wire';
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

const isSame = (one: ToolCall | undefined, { name, input }: ToolCall): boolean =>
  one?.name === name && isDeepStrictEqual(one.input, input);

/**
 * Returns the same calls that copies and other versions of the chat have made since a message, or
 * since the beginning. Failed and undone ones are left out, and those of the given branch.
 */
function listCallsElsewhere(
  w: Workspace,
  threadId: string,
  call: ToolCall,
  since: MessageRecord | undefined,
  branch: MessageRecord[],
): EarlierCall[] {
  const rows = w.db.all<{ record: string }>(
    `SELECT record FROM deeds
        JOIN messages ON messages.id = messageId AND messages.accountId = deeds.accountId
      WHERE deeds.accountId = ?1 AND family = ?2 AND what = 'done'
        AND messages.seq > IFNULL(
          (SELECT MIN(seq) FROM messages WHERE id IN (?3, ?4) AND accountId = ?1), 0)
        AND record ->> '$.call.name' = ?5 AND NOT EXISTS (
          SELECT 1 FROM deeds AS undo WHERE undo.messageId = messages.id AND undo.what = 'undone'
        ) ORDER BY deeds.seq`,
    w.accountId,
    familyOf(requireThread(w, threadId)),
    since?.id ?? null,
    since?.copyOf ?? null,
    call.name,
  );
  const known = new Set(branch.flatMap(({ id, copyOf }) => [id, copyOf]));
  return rows.flatMap(({ record }) => {
    const message: MessageRecord = JSON.parse(record);
    const { tool, mutation } = message;
    if (known.has(message.id) || !isSame(message.call, call)) return [];
    const isUnclear = isInterrupted(message) || mutation?.state === 'uncertain';
    if (tool?.ok === false && !isUnclear) return [];
    return [{ isUnclear, output: tool?.output || mutation?.outcome || 'Done.' }];
  });
}

/**
 * Returns the same call from another version or a copy of the answer, unless it was undone. Once
 * the bot has made it again in this version, there is none.
 */
export function findEarlierCall({ w, threadId }: Turn, call: ToolCall): EarlierCall | undefined {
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
  return listCallsElsewhere(w, threadId, call, above, branch).at(-1);
}

/**
 * Returns the result of the call about which the user was asked, if a copy or another version of
 * the chat has done the same since.
 */
export function findDoneInCopy(
  w: Workspace,
  threadId: string,
  question: MessageRecord,
): string | undefined {
  const { call, card, id } = question;
  // The call for requests of a web page does not contain what is sent.
  if (!call || card?.heldRequests) return undefined;
  const branch = readBranchFrom(w, threadId, id);
  const earlier = listCallsElsewhere(w, threadId, call, question, branch);
  return earlier.findLast(({ isUnclear }) => !isUnclear)?.output;
}

/** Returns the result of a call that did not run, for the model and for the user. */
export const describeDoneInCopy = (w: Workspace, result: string) => ({
  text: `Not done again, because a copy of this conversation has done it since you asked. Its result was:\n${result}`,
  done: translate(w, 'Already done in a copy of this chat'),
});
