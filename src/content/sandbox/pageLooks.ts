import { whenPersonLeaves } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { fitsCard } from './fitsCard';

/**
 * What pages have made of the entries of their user, such as a sum, as HTML by their key. It may
 * tell of a secret, so it is never stored.
 */
export const pageLooks = createStore({ pages: new Map<string, string>() });
whenPersonLeaves(() => pageLooks.set({ pages: new Map() }));

export function keepLook(key: string, html: string): void {
  const pages = new Map(pageLooks.get().pages);
  // An older one would tell of older entries.
  if (fitsCard(html)) pages.set(key, html);
  else pages.delete(key);
  pageLooks.set({ pages });
}
