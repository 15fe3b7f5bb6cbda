import { tell } from '../engine/pageEvents';
import { createStore } from '../engine/store';

/** Whether it is known which bots others still share with this person. */
export type LeasesCheck = 'unknown' | 'pending' | 'ok' | 'failed';

/** Whoever checks the leases sets it. As long as nobody does, nothing has to wait for them. */
export const leasesCheck = createStore<{ state: LeasesCheck }>({ state: 'ok' });
leasesCheck.subscribe(() => tell('tolva:iux-leases-checked'));
