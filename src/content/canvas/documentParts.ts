/** A page's own content policy would stand in the way of the one that its copy gets. */
export const withoutPolicy = (html: string): string =>
  html.replace(/<meta\s[^<>]*http-equiv\s*=\s*["']?\s*Content-Security-Policy\b[^>]*>/gi, '');

export const titleElement = (title: string): string =>
  `<title>${(title || 'Tolva').replace(/[<>&"]/g, '')}</title>`;

export const insertAt = (text: string, position: number, addition: string): string =>
  text.slice(0, position) + addition + text.slice(position);

/** Where the first start tag of this name ends. */
export function endOfTag(html: string, name: 'head' | 'html'): number | null {
  const match = new RegExp(`<${name}(?:\\s[^>]*)?>`, 'i').exec(html);
  return match && match.index + match[0].length;
}
