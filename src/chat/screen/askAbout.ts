import { focusComposer, setDraft } from '../../composer';
import { setReplyTo } from '../../engine/replyTarget';
import { openWritableThread } from '../../shell/engineState/threads/openWritableThread';
import type { ChatParts } from '../ChatParts';
import type { AskedText } from '../tools/messages/AskPill';
import { prependQuote, quoteReply } from './quoteReply';

/** Puts a text that the user marked in front of the draft, and answers its message. */
export function askAbout(
  { engine, composer }: Pick<ChatParts, 'engine' | 'composer'>,
  { text, messageId, author }: AskedText,
): void {
  const { selection, selectedBot } = engine.get();
  const threadId = openWritableThread(engine);
  if (!threadId) return;
  // Only a message of the same thread can be answered.
  if (messageId && threadId === selection?.threadId) {
    setReplyTo({ threadId, messageId, author: author || selectedBot?.name || 'Tolva', text });
  }
  const draft = composer.get().drafts[threadId] ?? '';
  setDraft(composer, threadId, prependQuote(draft, quoteReply(text)));
  focusComposer();
}
