import type { BrowserState } from './types';

/** Whether the page has nothing to show: then the user is asked for an address in its place. */
export function isBlankBrowserPage({ phase, tabs, url, frame }: BrowserState): boolean {
  const active = tabs.find((tab) => tab.active);
  if (phase === 'none' || (tabs.length > 0 && !active)) return true;
  const address = (url || (active?.url ?? '')).trim().toLowerCase();
  return address ? address.startsWith('about:') : frame !== null && tabs.length === 0;
}
