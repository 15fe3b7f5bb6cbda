import { foldText } from './holdsText';
import { toCyrillic } from './toCyrillic';
import { toLatin } from './toLatin';

const before = 40;
const after = 160;

const wordsOf = (folded: string): string[] => [
  ...new Set(folded.match(/[\p{L}\p{N}]+(?:[.@_/-][\p{L}\p{N}]+)*/gu)),
];

/** The words of a query as they were typed, then as they read in the other alphabet. */
export function readQuery(query: string): string[][] {
  const typed = foldText(query);
  const readings = new Set([typed, foldText(toCyrillic(typed)), toLatin(typed)]);
  return [...readings].map(wordsOf).filter((words) => words.length > 0);
}

export function findMatch(text: string, words: string[]): boolean {
  const folded = foldText(text);
  return words.every((word) => folded.includes(word));
}

/** The words without the signs that only shape them; the cells of a table stand in a row. */
const withoutMarkdown = (text: string): string =>
  text
    .replace(/^[^\S\n]*\|(?:[^\S\n]|[|:-])*$/gm, '')
    .replace(/^[^\S\n]*\|(.*)\|[^\S\n]*$/gm, (_, row: string) =>
      row.replace(/(?<!\s)\s*\|\s*/g, ' · '),
    )
    .replace(/^[^\S\n]*(?:#{1,6}|>|[*-])\s+/gm, '')
    .replace(/(\*\*|__|`)(?=\S)([^\n]{0,500}?\S)\1/g, '$2');

const escapes: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };
const asHtml = (text: string) => text.replace(/[&<>]/g, (sign) => escapes[sign] ?? sign);

/** The piece of the text around its first match, as HTML with nothing in it but marked matches. */
export function markMatches(source: string, words: string[]): string {
  const text = withoutMarkdown(source);
  const folded = foldText(text);
  const places = words.map((word) => folded.indexOf(word)).filter((place) => place >= 0);
  const first = places.length > 0 ? Math.min(...places) : 0;
  const start = first <= before ? 0 : text.indexOf(' ', first - before) + 1 || first;
  const from = Math.min(start, first);
  const end = Math.min(text.length, first + after);
  const piece = folded.slice(0, end);

  let marked = '';
  let at = from;
  while (at < end) {
    let [next, length] = [end, 0];
    for (const word of words) {
      const place = piece.indexOf(word, at);
      if (place >= 0 && (place < next || (place === next && word.length > length))) {
        [next, length] = [place, word.length];
      }
    }
    marked += asHtml(text.slice(at, next));
    if (length > 0) marked += `<mark>${asHtml(text.slice(next, next + length))}</mark>`;
    at = next + length;
  }
  return `${from > 0 ? '…' : ''}${marked.replace(/\s+/g, ' ').trim()}${at < text.length ? '…' : ''}`;
}
