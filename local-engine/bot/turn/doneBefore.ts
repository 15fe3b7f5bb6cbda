import { hashAction } from '../../base/hashAction';
import type { TranslatableText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import type { MessageRecord, ToolCall } from '../../wire';
import { requireBot } from '../../workspaces/bots/bots';
import { findSameDeed, type SameDeed } from '../../workspaces/threads/deeds';
import { requireMessage } from '../../workspaces/threads/messages';
import { readBranchFrom, readUnansweredMessages } from '../../workspaces/threads/threadContext';
import { requireThread } from '../../workspaces/threads/threads';
import { isInterrupted } from './interruptedCall';
import type { Turn } from './turn';

/** Returns when a message was first sent, if the bot answers it again or in a copy of its chat. */
const getFirstAskedAt = ({ firstAskedAt, copyOf, at }: MessageRecord): number | undefined =>
  firstAskedAt ?? (copyOf ? at : undefined);

/**
 * Returns the deed that has made a call before, if the answer is written anew. What any copy of the
 * chat has done since the question was first asked counts, until this version has made the call
 * itself.
 */
export function findEarlierCall({ w, threadId }: Turn, call: ToolCall): SameDeed | undefined {
  const { leafId } = requireThread(w, threadId);
  const asked = readUnansweredMessages(w, threadId, leafId ?? '');
  const question = asked.find((one) => getFirstAskedAt(one) !== undefined);
  const done = question && findSameDeed(w, threadId, { call });
  if (!done || done.at < (getFirstAskedAt(question) ?? 0)) return undefined;
  const action = hashAction({ call });
  const isMadeHere = ({ id, kind, call: other }: MessageRecord) =>
    id === done.messageId ||
    (kind === 'activity' &&
      hashAction({ call: other }) === action &&
      // Calls of the same response were written before the model could read the first result.
      other?.thought?.answer !== call.thought?.answer);
  return readBranchFrom(w, threadId, question.id).some(isMadeHere) ? undefined : done;
}

/** Whether nobody knows yet if the deed has changed anything. */
function isUnclear(w: Workspace, { what, threadId, messageId }: SameDeed): boolean {
  if (what === 'begun') return true;
  const message = requireMessage(w, threadId, messageId);
  return isInterrupted(message) || message.mutation?.state === 'uncertain';
}

/**
 * Asks whether the user wants something once more. Says when it was done, and in which chat if the
 * reader may know: `threadId` is the chat where they read it.
 */
export function describeRepeat(w: Workspace, deed: SameDeed, threadId?: string): TranslatableText {
  const { botId, title } = requireThread(w, deed.threadId);
  const isMain = botId !== '' && requireBot(w, botId).threadId === deed.threadId;
  const elsewhere = isMain
    ? { text: ' in the main chat' }
    : { text: ' in the chat “{title}”', values: { title } };
  const known = deed.threadId === threadId ? { text: ' in this chat' } : elsewhere;
  const place = threadId ? known : '';
  const text = isUnclear(w, deed)
    ? 'This may already have been done on {time}{place}. Once more?'
    : 'This was already done on {time}{place}. Once more?';
  return { text, values: { time: [deed.at], place } };
}
