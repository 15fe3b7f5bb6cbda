import { focusComposer, setDraft } from '../../composer';
import { setReplyTo } from '../../engine/replyTarget';
import { openWritableThread } from '../../shell/engineState/threads/openWritableThread';
import type { ChatParts } from '../ChatParts';
import type { QuotedText } from '../tools/messages/AskPill';
import { prependQuote, quoteReply } from './quoteReply';

/**
 * Inserts the selected text as a quote into the draft, and marks its message as the one to reply
 * to.
 */
export function askAboutText(
  { engine, composer }: Pick<ChatParts, 'engine' | 'composer'>,
  { text, messageId, author }: QuotedText,
): void {
  const { selection, selectedBot } = engine.get();
  const threadId = openWritableThread(engine);
  if (!threadId) return;
  // A reply can only refer to a message of the same thread.
  if (messageId && threadId === selection?.threadId) {
    setReplyTo({ threadId, messageId, author: author || selectedBot?.name || 'Tolva', text });
  }
  const draft = composer.get().drafts[threadId] ?? '';
  setDraft(composer, threadId, prependQuote(draft, quoteReply(text)));
  focusComposer();
}
