import { expect, it } from 'vitest';
import { type ConnectionState, isReachable, isTreatedAsOffline } from './outboxRules';

const calm: ConnectionState = {
  authPhase: 'connected',
  livePhase: 'open',
  liveRetry: 0,
  isLoopback: false,
  browserOnline: true,
  hasFailedLately: false,
};
const here = { isLoopback: true };

it.each<[string, Partial<ConnectionState>, boolean, boolean]>([
  ['all is well', {}, false, true],
  ['no network', { browserOnline: false }, true, false],
  ['no network, engine on this machine', { ...here, browserOnline: false }, false, true],
  ['the stream is cut', { livePhase: 'retrying', liveRetry: 1 }, true, false],
  ['cut for a moment', { ...here, livePhase: 'retrying', liveRetry: 1 }, false, false],
  ['cut for longer', { ...here, livePhase: 'retrying', liveRetry: 2 }, true, false],
  ['a send has failed', { ...here, hasFailedLately: true }, true, true],
  ['no session was found', { ...here, authPhase: 'offline' }, true, false],
])(
  'decides whether to treat the connection as offline: %s',
  (_name, change, offline, reachable) => {
    const around = { ...calm, ...change };
    expect([isTreatedAsOffline(around), isReachable(around)]).toEqual([offline, reachable]);
  },
);
