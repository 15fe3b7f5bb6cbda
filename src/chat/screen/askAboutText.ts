import { focusComposer, setDraft } from '../../composer';
import { setReplyTo } from '../../engine/replyTarget';
import { shortenText } from '../../engine/shortenText';
import { openWritableThread } from '../../shell/engineState/threads/openWritableThread';
import type { ChatParts } from '../ChatParts';
import type { QuotedText } from '../tools/messages/AskPill';

const MAX_QUOTE_LENGTH = 1200;

/**
 * Formats a text as a Markdown quote that ends with a blank line. Returns an empty string for an
 * empty text.
 */
export function quoteReply(text: string): string {
  const clean = text
    .replace(/\r\n?/g, '\n')
    .replace(/\u00a0/g, ' ')
    .replace(/[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  if (!clean) return '';
  return `${shortenText(clean, MAX_QUOTE_LENGTH).replace(/^/gm, '> ').replace(/^> $/gm, '>')}\n\n`;
}

/** Inserts a quote before the draft, unless the draft already begins with it. */
export function prependQuote(draft: string, quote: string): string {
  if (!quote || draft.startsWith(quote)) return draft;
  return draft.trim() ? quote + draft : quote;
}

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
