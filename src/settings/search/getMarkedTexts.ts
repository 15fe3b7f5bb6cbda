import { decodeEntities } from './SearchSnippet';

/** Returns the first adjacent matches of a snippet as one text, and the first match alone. */
export function getMarkedTexts(snippet: string): string[] {
  const [matches = ''] = /<mark>[^<]*<\/mark>(?:\s+<mark>[^<]*<\/mark>)*/.exec(snippet) ?? [];
  const toPlainText = (html: string) => decodeEntities(html.replace(/<\/?mark>/g, ''));
  const [first = ''] = matches.split('</mark>');
  return [...new Set([toPlainText(matches), toPlainText(first)])].filter(Boolean);
}
