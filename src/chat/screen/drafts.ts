import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { asRecord } from '../../engine/records/coerce';

const longestDraft = 100_000;
const longestQuote = 1200;

/** Where a thread's draft stands on this device. */
export const draftKey = (account: string, thread: string): string =>
  ['tolva.draft.v1', account || 'anon', thread].map(encodeURIComponent).join('.');

export function readDraft(key: string): string {
  const { v } = asRecord(readJson(deviceStorage, key));
  return typeof v === 'string' ? v : '';
}

/** A text of nothing but white space removes the draft. */
export function writeDraft(key: string, text: string, now = Date.now()): void {
  if (text.trim() === '') deviceStorage.remove(key);
  else deviceStorage.write(key, JSON.stringify({ v: text.slice(0, longestDraft), at: now }));
}

/** The text as a Markdown quote with a blank line after it, or nothing for an empty text. */
export function quoteReply(text: string): string {
  const clean = text
    .replace(/\r\n?/g, '\n')
    .replace(/\u00a0/g, ' ')
    .replace(/[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  if (!clean) return '';
  const cut = clean.length > longestQuote ? `${clean.slice(0, longestQuote - 1)}…` : clean;
  return `${cut.replace(/^/gm, '> ').replace(/^> $/gm, '>')}\n\n`;
}

/** Puts a quote in front of the draft, once. */
export function prependQuote(draft: string, quote: string): string {
  if (!quote || draft.startsWith(quote)) return draft;
  return draft.trim() ? quote + draft : quote;
}
