import { messageText } from '../../../engine/endpoints/attachments';
import type { SendResult } from '../../../engine/endpoints/sending';
import { sendMessage } from '../../../engine/endpoints/sending';
import type { Attachment, Message } from '../../../engine/records/types';
import { replaceAttachmentTags } from '../../../i18n/botText';
import type { InnerContext } from '../context';
import { put } from '../maps';
import { localRowId } from '../messages/messageCache';
import { mergeIntoThread } from '../threads/threadCache';
import type { EngineCore, Selection } from '../types';

export interface Outgoing extends Selection {
  text: string;
  sendId: string;
  attachments?: Attachment[];
  replyToId?: string | null;
}

/** The message as it will look once it is stored, at the end of its thread. */
function localRow(item: Outgoing, rows: Message[], now: number): Message {
  const { text, sendId, attachments = [], replyToId } = item;
  return {
    id: localRowId(sendId),
    role: 'user',
    kind: 'text',
    text: replaceAttachmentTags(messageText(text, attachments)),
    // The clocks of this device and the engine may differ.
    at: Math.max(now, rows.at(-1)?.at ?? 0),
    sendId,
    ...(replyToId && { replyToId }),
    ...(attachments.length > 0 && { attachments }),
  };
}

type Threads = Pick<EngineCore, 'threadsSeq70'>;

function showRow(state: Threads, item: Outgoing, now: number): Threads {
  const rows = state.threadsSeq70[item.threadId] ?? [];
  // An earlier attempt may have arrived although its answer did not.
  if (rows.some((row) => row.sendId === item.sendId)) return state;
  return mergeIntoThread(state, item.threadId, [localRow(item, rows, now)]);
}

function dropRow({ threadsSeq70 }: Threads, { threadId, sendId }: Outgoing): Threads {
  const rows = threadsSeq70[threadId] ?? [];
  const left = rows.filter((row) => row.id !== localRowId(sendId));
  return {
    threadsSeq70: left.length === rows.length ? threadsSeq70 : put(threadsSeq70, threadId, left),
  };
}

function takeAnswer(state: Threads, item: Outgoing, answer: SendResult): Threads {
  const { threadId, message, queued } = answer;
  const staysInPlace = threadId === item.threadId && !queued;
  const threads = staysInPlace ? state : dropRow(state, item);
  // The send id leads the stored message to the row it replaces.
  return message
    ? mergeIntoThread(threads, threadId, [{ sendId: item.sendId, ...message }])
    : threads;
}

/**
 * Sends a message and shows it at once. The stored message takes the place of that row, whether the
 * answer or the event stream brings it first; a failure takes the row away.
 */
export async function sendAndShow(context: InnerContext, item: Outgoing): Promise<SendResult> {
  const { botId, threadId, text, sendId, attachments = [], replyToId } = item;
  const own = context.ownCore();
  own.set((state) => showRow(state, item, context.now()));
  try {
    const answer = await sendMessage(context.api, botId, threadId, text, sendId, attachments, {
      replyToId,
    });
    own.set((state) => takeAnswer(state, item, answer));
    return answer;
  } catch (error) {
    own.set((state) => dropRow(state, item));
    throw error;
  }
}
