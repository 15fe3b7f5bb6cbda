import { shortenText } from '../../engine/records/coerce';

const longestQuote = 1200;

/** The text as a Markdown quote with a blank line after it, or nothing for an empty text. */
export function quoteReply(text: string): string {
  const clean = text
    .replace(/\r\n?/g, '\n')
    .replace(/\u00a0/g, ' ')
    .replace(/[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  if (!clean) return '';
  return `${shortenText(clean, longestQuote).replace(/^/gm, '> ').replace(/^> $/gm, '>')}\n\n`;
}

/** Puts a quote in front of the draft, once. */
export function prependQuote(draft: string, quote: string): string {
  if (!quote || draft.startsWith(quote)) return draft;
  return draft.trim() ? quote + draft : quote;
}
