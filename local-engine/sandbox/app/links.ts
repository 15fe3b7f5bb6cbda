import { decodePart } from '../../../src/engine/decodePart';

/** Keeps a followed link from replacing the app by the browser's "blocked" page. */
export function keepLinksInside(): void {
  window.addEventListener('click', (event) => {
    const link = (event.target as Element).closest?.('a[href], area[href]');
    const address = link?.getAttribute('href') ?? '';
    if (!link || event.defaultPrevented || address.startsWith('javascript:')) return;
    event.preventDefault();
    if (!address.startsWith('#')) return;
    const id = decodePart(address.slice(1));
    (document.getElementById(id) ?? document.documentElement).scrollIntoView();
  });
}
