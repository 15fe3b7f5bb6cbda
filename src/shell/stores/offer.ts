import { whenPersonLeaves } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';

interface Offer {
  text: string;
  label: string;
  run: () => void;
}

/** A line with a button, which stays until it is taken, closed or replaced. */
export const offers = createStore<{ offer: Offer | null }>({ offer: null });

whenPersonLeaves(() => offers.set({ offer: null }));
