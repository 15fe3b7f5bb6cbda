import { onUserSignOut } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';

interface Offer {
  text: string;
  label: string;
  run: () => void;
}

/**
 * A notice with a button, for example to restore an archived thread. It stays until the user
 * accepts or closes it, or another one replaces it.
 */
export const offerNotice = createStore<{ offer: Offer | null }>({ offer: null });

onUserSignOut(() => offerNotice.set({ offer: null }));
