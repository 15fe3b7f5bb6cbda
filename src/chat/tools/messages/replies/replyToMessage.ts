/*
 * Turns a message into the shared reply target and lets components follow that target.
 */
import { useSyncExternalStore } from 'react';
import type { Message } from '../../../../engine/records/types';
import {
  getReplyTo,
  type ReplyTarget,
  setReplyTo,
  subscribeReplyTo,
} from '../../../../engine/replyTarget';
import { shownText } from '../../../message/shownText';
import { messagePreviewText } from './messagePreviewText';

/** The next message of the thread will answer this one. */
export function replyToMessage(message: Message, threadId: string, author: string): void {
  // The preview is made now and stored as text, so the target keeps these words if the message
  // changes later.
  const text = messagePreviewText(shownText(message));
  setReplyTo({ threadId, messageId: message.id, author, text });
}

export const useReplyTo = (): ReplyTarget | null =>
  useSyncExternalStore(subscribeReplyTo, getReplyTo);
