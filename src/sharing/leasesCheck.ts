import { emitPageEvent } from '../engine/pageEvents';
import { createStore } from '../engine/store';

/** Whether it is known which bots others still share with this person. */
export type LeasesCheck = 'unknown' | 'pending' | 'ok' | 'failed';

export const leasesCheck = createStore<{ state: LeasesCheck }>({ state: 'unknown' });
leasesCheck.subscribe(() => emitPageEvent('tolva:iux-leases-checked'));

/** What was known once stays known. */
export function setLeasesCheck(state: LeasesCheck): void {
  if (leasesCheck.get().state !== 'ok') leasesCheck.set({ state });
}
