/*
 * Checks two decisions against one table of connection states: whether the connection is treated
 * as offline, and whether the engine counts as reachable. Each row overrides fields of a working
 * remote connection and lists the two expected answers in that order.
 */
import { expect, it } from 'vitest';
import { type ConnectionState, isReachable, isTreatedAsOffline } from './outboxRules';

const connected: ConnectionState = {
  authPhase: 'connected',
  livePhase: 'open',
  liveRetry: 0,
  isLoopback: false,
  browserOnline: true,
  hasFailedLately: false,
};
const onThisComputer = { isLoopback: true };

// The answers are not opposites, so both are listed. After a recent failed send both are true, and
// after a single interruption of a local event stream both are false. For a local engine,
// `liveRetry` makes the difference: 1 is tolerated, 2 is treated as offline.
it.each<[string, Partial<ConnectionState>, boolean, boolean]>([
  ['everything works', {}, false, true],
  ['the browser is offline', { browserOnline: false }, true, false],
  [
    'the browser is offline, but the engine runs on this computer',
    { ...onThisComputer, browserOnline: false },
    false,
    true,
  ],
  [
    'the event stream of a remote engine is interrupted',
    { livePhase: 'retrying', liveRetry: 1 },
    true,
    false,
  ],
  [
    'the event stream of a local engine is interrupted once',
    { ...onThisComputer, livePhase: 'retrying', liveRetry: 1 },
    false,
    false,
  ],
  [
    'the event stream of a local engine is interrupted repeatedly',
    { ...onThisComputer, livePhase: 'retrying', liveRetry: 2 },
    true,
    false,
  ],
  ['a recent send has failed', { ...onThisComputer, hasFailedLately: true }, true, true],
  ['the session check finds no engine', { ...onThisComputer, authPhase: 'offline' }, true, false],
])(
  'decides whether to treat the connection as offline: %s',
  (_name, change, offline, reachable) => {
    const connection = { ...connected, ...change };
    expect([isTreatedAsOffline(connection), isReachable(connection)]).toEqual([offline, reachable]);
  },
);
