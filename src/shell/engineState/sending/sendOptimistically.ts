import type { SendResult } from '../../../engine/endpoints/sendMessage';
import { sendMessage } from '../../../engine/endpoints/sendMessage';
import type { Attachment, Message } from '../../../engine/records/types';
import { withAttachmentTags } from '../../../engine/writeAttachmentTags';
import { replaceAttachmentTags } from '../../../i18n/botText';
import type { InnerContext } from '../context';
import { put } from '../maps';
import { localRowId } from '../messages/messageCache';
import { mergeIntoThread } from '../threads/threadCache';
import type { EngineCore, Selection } from '../types';

export interface OutgoingMessage extends Selection {
  text: string;
  sendId: string;
  attachments?: Attachment[];
  replyToId?: string | null;
}

/** Creates the row of a message as it will look once it is stored, at the end of its thread. */
function createLocalRow(item: OutgoingMessage, rows: Message[], now: number): Message {
  const { text, sendId, attachments = [], replyToId } = item;
  return {
    id: localRowId(sendId),
    role: 'user',
    kind: 'text',
    text: replaceAttachmentTags(withAttachmentTags(text, attachments)),
    // The new message must come last, even if the clocks of this device and the engine differ.
    at: Math.max(now, rows.at(-1)?.at ?? 0),
    sendId,
    ...(replyToId && { replyToId }),
    ...(attachments.length > 0 && { attachments }),
  };
}

type Threads = Pick<EngineCore, 'threadsSeq70'>;

function addLocalRow(state: Threads, item: OutgoingMessage, now: number): Threads {
  const rows = state.threadsSeq70[item.threadId] ?? [];
  // The message is already in the thread if an earlier attempt has reached the engine and only
  // its response was lost.
  if (rows.some((row) => row.sendId === item.sendId)) return state;
  return mergeIntoThread(state, item.threadId, [createLocalRow(item, rows, now)]);
}

function removeLocalRow({ threadsSeq70 }: Threads, { threadId, sendId }: OutgoingMessage): Threads {
  const rows = threadsSeq70[threadId] ?? [];
  const left = rows.filter((row) => row.id !== localRowId(sendId));
  return {
    threadsSeq70: left.length === rows.length ? threadsSeq70 : put(threadsSeq70, threadId, left),
  };
}

function applySendResult(state: Threads, item: OutgoingMessage, result: SendResult): Threads {
  const { threadId, message, queued } = result;
  const staysInPlace = threadId === item.threadId && !queued;
  const threads = staysInPlace ? state : removeLocalRow(state, item);
  // The send id connects the stored message with the local row that it replaces.
  return message
    ? mergeIntoThread(threads, threadId, [{ sendId: item.sendId, ...message }])
    : threads;
}

/**
 * Sends a message and shows it at once. The stored message replaces the local row, whether it
 * arrives in the response or in the event stream. A failure removes the row.
 */
export async function sendOptimistically(
  context: InnerContext,
  item: OutgoingMessage,
): Promise<SendResult> {
  const { botId, threadId, text, sendId, attachments = [], replyToId } = item;
  const sessionCore = context.getSessionCore();
  sessionCore.set((state) => addLocalRow(state, item, context.now()));
  try {
    const answer = await sendMessage(context.api, botId, threadId, text, sendId, attachments, {
      replyToId,
    });
    sessionCore.set((state) => applySendResult(state, item, answer));
    return answer;
  } catch (error) {
    sessionCore.set((state) => removeLocalRow(state, item));
    throw error;
  }
}
