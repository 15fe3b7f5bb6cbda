import { whenPersonLeaves } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { fitsCard } from './fitsCard';
import { createPageTexts } from './pageTexts';

/** A page that asks for a secret may show it anywhere, so its look is never stored. */
const asksForSecret = /password|one-time-code|\bcc-/i;

const stored = createPageTexts('tolva.canvas.entries.looks');
const passing = createStore({ pages: new Map<string, string>() });
whenPersonLeaves(() => passing.set({ pages: new Map() }));

/**
 * How pages looked when their user left them, as HTML by their key. What was entered and what the
 * page made of it, such as a sum, are only ever shown together.
 */
export const pageLooks = {
  get: () => (key: string) => passing.get().pages.get(key) || stored.get()[key] || undefined,
  subscribe(listener: () => void): () => void {
    const ends = [passing.subscribe(listener), stored.subscribe(listener)];
    return () => {
      for (const end of ends) end();
    };
  },
};

/** Keeps the look of the page that was written as `code`. */
export function keepLook(key: string, code: string, look: string): void {
  // An older one would tell of older entries.
  const shown = fitsCard(look) ? look : '';
  if (asksForSecret.test(code)) {
    passing.set(({ pages }) => ({ pages: new Map(pages).set(key, shown) }));
  } else stored.keep(key, shown);
}
