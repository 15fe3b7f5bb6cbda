/**
 * Removes the content security policy of a page, because it would conflict with the policy that
 * Tolva adds to the copy.
 */
export const removeContentPolicy = (html: string): string =>
  html.replace(/<meta\s[^<>]*http-equiv\s*=\s*["']?\s*Content-Security-Policy\b[^>]*>/gi, '');

export const createTitleElement = (title: string): string =>
  `<title>${(title || 'Tolva').replace(/[<>&"]/g, '')}</title>`;

export const insertAt = (text: string, position: number, addition: string): string =>
  text.slice(0, position) + addition + text.slice(position);

/** Returns the position after the first start tag with this name. */
export function findTagEnd(html: string, name: 'head' | 'html'): number | null {
  const match = new RegExp(`<${name}(?:\\s[^>]*)?>`, 'i').exec(html);
  return match && match.index + match[0].length;
}
