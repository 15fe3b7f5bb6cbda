import { normalizeForSearch } from './includesText';
import { toCyrillic } from './toCyrillic';
import { toLatin } from './toLatin';

const maxCharsBefore = 40;
const maxCharsAfter = 160;

const splitWords = (normalized: string): string[] => [
  ...new Set(normalized.match(/[\p{L}\p{N}]+(?:[.@_/-][\p{L}\p{N}]+)*/gu)),
];

/**
 * Returns the words of a query, first as typed, then transliterated between the Latin and the
 * Cyrillic alphabet.
 */
export function parseSearchQuery(query: string): string[][] {
  const normalized = normalizeForSearch(query);
  const variants = new Set([
    normalized,
    normalizeForSearch(toCyrillic(normalized)),
    toLatin(normalized),
  ]);
  return [...variants].map(splitWords).filter((words) => words.length > 0);
}

export function includesAllWords(text: string, words: string[]): boolean {
  const normalized = normalizeForSearch(text);
  return words.every((word) => normalized.includes(word));
}

/** Removes Markdown formatting. The cells of a table row are joined with "·". */
const stripMarkdown = (text: string): string =>
  text
    .replace(/^[^\S\n]*\|(?:[^\S\n]|[|:-])*$/gm, '')
    .replace(/^[^\S\n]*\|(.*)\|[^\S\n]*$/gm, (_, row: string) =>
      row.replace(/(?<!\s)\s*\|\s*/g, ' · '),
    )
    .replace(/^[^\S\n]*(?:#{1,6}|>|[*-])\s+/gm, '')
    .replace(/(\*\*|__|`)(?=\S)([^\n]{0,500}?\S)\1/g, '$2');

const escapes: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };
const toHtml = (text: string) =>
  text.replace(/[&<>]/g, (character) => escapes[character] ?? character);

/**
 * Returns an excerpt around the first match as HTML. The text is escaped, and the only tags are
 * `mark` elements around the matches.
 */
export function highlightMatches(source: string, words: string[]): string {
  const text = stripMarkdown(source);
  const normalized = normalizeForSearch(text);
  const positions = words
    .map((word) => normalized.indexOf(word))
    .filter((position) => position >= 0);
  const first = positions.length > 0 ? Math.min(...positions) : 0;
  const start =
    first <= maxCharsBefore ? 0 : text.indexOf(' ', first - maxCharsBefore) + 1 || first;
  const from = Math.min(start, first);
  const end = Math.min(text.length, first + maxCharsAfter);
  const searched = normalized.slice(0, end);

  let html = '';
  let at = from;
  while (at < end) {
    let [next, length] = [end, 0];
    for (const word of words) {
      const position = searched.indexOf(word, at);
      if (position >= 0 && (position < next || (position === next && word.length > length))) {
        [next, length] = [position, word.length];
      }
    }
    html += toHtml(text.slice(at, next));
    if (length > 0) html += `<mark>${toHtml(text.slice(next, next + length))}</mark>`;
    at = next + length;
  }
  return `${from > 0 ? '…' : ''}${html.replace(/\s+/g, ' ').trim()}${at < text.length ? '…' : ''}`;
}
