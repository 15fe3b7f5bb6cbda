import { shortenText } from '../../engine/shortenText';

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
