import { decodeUrlPart } from '../../../src/engine/decodeUrlPart';

/**
 * Stops links from replacing the app with the browser's "blocked" page. Links to a place in the
 * same document scroll there.
 */
export function blockNavigation(): void {
  window.addEventListener('click', (event) => {
    const link = (event.target as Element).closest?.('a[href], area[href]');
    const address = link?.getAttribute('href') ?? '';
    if (!link || event.defaultPrevented || address.startsWith('javascript:')) return;
    event.preventDefault();
    if (!address.startsWith('#')) return;
    const id = decodeUrlPart(address.slice(1));
    (document.getElementById(id) ?? document.documentElement).scrollIntoView();
  });
}
