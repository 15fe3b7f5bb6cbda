import { decodeEntities } from './SearchSnippet';

/**
 * Returns the texts to highlight in an opened message: the first group of adjacent matches, and
 * its first word alone in case the group is not found.
 */
export function getMarkedTexts(snippet: string): string[] {
  const [matches = ''] = /<mark>[^<]*<\/mark>(?:\s+<mark>[^<]*<\/mark>)*/.exec(snippet) ?? [];
  const toPlainText = (html: string) => decodeEntities(html.replace(/<\/?mark>/g, ''));
  const [first = ''] = matches.split('</mark>');
  return [...new Set([toPlainText(matches), toPlainText(first)])].filter(Boolean);
}
