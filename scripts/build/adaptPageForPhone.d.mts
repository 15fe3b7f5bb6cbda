/**
 * Adds `https:` and `wss:` to the page's `connect-src`; throws without that directive.
 */
export function adaptPageForPhone(html: string): string;
