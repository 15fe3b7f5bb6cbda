/*
 * Stores the message to reply to in a target shared outside React, and gives components a hook
 * that renders again when it changes.
 */
import { useSyncExternalStore } from 'react';
import type { Message } from '../../../engine/records/types';
import {
  getReplyTo,
  type ReplyTarget,
  setReplyTo,
  subscribeReplyTo,
} from '../../../engine/replyTarget';
import { getDisplayText } from '../../message/displayText';
import { messagePreviewText } from './messagePreviewText';

/** Sets the message that the user's next message replies to. */
export function replyToMessage(message: Message, threadId: string, author: string): void {
  // Shortened to 140 characters at most, the default of the preview.
  const text = messagePreviewText(getDisplayText(message));
  setReplyTo({ threadId, messageId: message.id, author, text });
}

export const useReplyTo = (): ReplyTarget | null =>
  useSyncExternalStore(subscribeReplyTo, getReplyTo);
