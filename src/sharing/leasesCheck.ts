import { emitPageEvent } from '../engine/pageEvents';
import { createStore } from '../engine/store';

/** Whether this page has loaded the list of bots that other people share with the user. */
export type LeasesCheck = 'unknown' | 'pending' | 'ok' | 'failed';

export const leasesCheck = createStore<{ state: LeasesCheck }>({ state: 'unknown' });
leasesCheck.subscribe(() => emitPageEvent('tolva:iux-leases-checked'));

/** A successful check stays valid if a later one fails. */
export function setLeasesCheck(state: LeasesCheck): void {
  if (leasesCheck.get().state !== 'ok') leasesCheck.set({ state });
}
