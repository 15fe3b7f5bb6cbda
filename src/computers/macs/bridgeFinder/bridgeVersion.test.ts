/*
 * Checks when an update is offered or required, and which installer addresses from the version
 * file are accepted.
 */
import { expect, it } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import {
  type BridgeVersionInfo,
  bridgeUpdateNeeded,
  fetchBridgeVersionInfo,
} from './bridgeVersion';

it('offers an update, and requires it only below the minimum supported version', () => {
  const latest: BridgeVersionInfo = { version: '1.6.2', minSupportedVersion: null, pkgUrl: null };
  const strict = { ...latest, minSupportedVersion: '1.5.0' };
  const kindOf = (mac: string, info: BridgeVersionInfo | null) =>
    bridgeUpdateNeeded(mac, info)?.kind;
  // 1.4.0 is below the minimum of 1.5.0, so the update is required. Without a minimum, the same
  // version is merely behind 1.6.2.
  expect(kindOf('v1.4.0', strict)).toBe('required');
  expect(kindOf('1.4.0', latest)).toBe('available');
  // No update for an equal version, for one without digits, or if nothing is published.
  expect([kindOf('1.6.2', strict), kindOf('new', strict), kindOf('1.0', null)]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

// The third address lacks https, the fourth is outside /updates/, and the last contains a quote.
it.each([
  ['/updates/bridge/Tolva.pkg', true],
  ['https://files.example/Tolva.PKG', true],
  ['http://files.example/Tolva.pkg', false],
  ['/files/Tolva.pkg', false],
  ['/updates/"onclick=.pkg', false],
])('accepts %s as the address of an installer: %s', async (pkgUrl, isTaken) => {
  stubFetch({ body: { version: 'v2.0', pkgUrl } });
  // A refused address becomes null, but the version itself is kept.
  expect(await fetchBridgeVersionInfo()).toEqual({
    version: '2.0',
    minSupportedVersion: null,
    pkgUrl: isTaken ? pkgUrl : null,
  });
});
