import type { BrowserState } from './browserState';

/** Whether the browser shows an empty page. The form for an address then replaces it. */
export function isBlankBrowserPage({ phase, tabs, url, frame }: BrowserState): boolean {
  const active = tabs.find((tab) => tab.active);
  if (phase === 'none' || (tabs.length > 0 && !active)) return true;
  const address = (url || (active?.url ?? '')).trim().toLowerCase();
  return address ? address.startsWith('about:') : frame !== null && tabs.length === 0;
}
