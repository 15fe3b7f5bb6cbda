import { decodeEntities } from './SearchSnippet';

/** The first matches in a piece of text that was found, as one text, then the first of them alone. */
export function markedWords(piece: string): string[] {
  const [run = ''] = /<mark>[^<]*<\/mark>(?:\s+<mark>[^<]*<\/mark>)*/.exec(piece) ?? [];
  const readable = (html: string) => decodeEntities(html.replace(/<\/?mark>/g, ''));
  const [first = ''] = run.split('</mark>');
  return [...new Set([readable(run), readable(first)])].filter(Boolean);
}
