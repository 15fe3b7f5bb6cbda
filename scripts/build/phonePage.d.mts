/**
 * Widens the page's `connect-src` rule; throws if it is missing.
 */
export function phonePage(html: string): string;
