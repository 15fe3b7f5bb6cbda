import { engineFetch } from '../client/engineFetch';
import { release } from './newRelease';

const entryPattern = /<script\b[^>]*\btype="?module"?[^>]*\bsrc="([^"]+)"/;

/** Returns true if the HTML is the main page of another release than the one this page runs. */
export function isOtherRelease(html: string): boolean {
  const entry = document.querySelector('script[type=module][src]')?.getAttribute('src');
  const [, otherEntry] = entryPattern.exec(html) ?? [];
  return otherEntry !== undefined && otherEntry !== entry;
}

/** Returns true if the engine serves another release than the one this page runs. */
export async function findNewRelease(): Promise<boolean> {
  try {
    const page = await engineFetch('/', { cache: 'no-store', headers: { accept: 'text/html' } });
    return page.ok && isOtherRelease(await page.text());
  } catch {
    return false;
  }
}

/**
 * Offers the new release as soon as a file of this page cannot be loaded, because an update deletes
 * the old files. Vite sends the event for every script and style sheet that loads on demand.
 */
export function watchMissingFiles(): void {
  const check = async () => {
    if (!(await findNewRelease())) return;
    window.removeEventListener('vite:preloadError', check);
    release.set({ isNewReady: true });
  };
  window.addEventListener('vite:preloadError', check);
}
