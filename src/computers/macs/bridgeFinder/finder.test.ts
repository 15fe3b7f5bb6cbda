// @vitest-environment jsdom
import { createHash } from 'node:crypto';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch, stubHangingFetch } from '../../../engine/client/testing/stubFetch';
import { compareVersions } from '../../../engine/compareVersions';
import { sha256Hex } from '../../../engine/sha256Hex';
import {
  type BridgeVersionInfo,
  bridgeUpdateNeeded,
  fetchBridgeVersionInfo,
} from './bridgeVersion';
import {
  detectBridgePlatform,
  localBridgeState,
  parseBridgeLocalStatus,
  probeLocalBridge,
} from './detectBridge';
import { accountHashPrefix } from './probeBridge';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

// The client hints row has no platform or user agent, so "macOS" in the hints must be enough by
// itself. An empty object matches neither phone nor Mac and ends as "other".
it.each([
  ['a desktop Mac', { platform: 'MacIntel', maxTouchPoints: 0 }, 'mac'],
  ['a tablet that identifies as a Mac', { platform: 'MacIntel', maxTouchPoints: 5 }, 'mobile'],
  ['a phone', { userAgent: 'Mozilla (iPhone; like Mac OS X)' }, 'mobile'],
  ['a browser with only client hints', { userAgentData: { platform: 'macOS' } }, 'mac'],
  ['Linux', { platform: 'Linux x86_64' }, 'other'],
  ['an unknown device', {}, 'other'],
])('detects the platform of %s', (_, facts, platform) => {
  expect(detectBridgePlatform(facts)).toBe(platform);
});

/**
 * Each row builds on this, so only the field under test can move the result away from "ready".
 */
const linked = { connected: true, permissionsReady: 2 };
// With a total of 1, one permission is enough, since the need is the smaller of 2 and the total. A
// total of 0 falls back to 2, and 5 granted ones are cut to 2, so that row is ready as well.
it.each([
  [{}, 'not-connected'],
  [{ paused: true }, 'paused'],
  [{ connected: 'true' }, 'not-connected'],
  [{ ...linked, permissionsReady: 1, accountSha256Prefix: 'ffffff' }, 'needs-permissions'],
  [{ ...linked, permissionsReady: 1, permissionsTotal: 1 }, 'ready'],
  [{ ...linked, permissionsReady: 5, permissionsTotal: 0 }, 'ready'],
  [{ ...linked, accountSha256Prefix: 'ABCDEF012345' }, 'ready'],
  [{ ...linked, accountSha256Prefix: 'ABCDEF01' }, 'other-account'],
  [{ ...linked, accountSha256Prefix: 'no digest' }, 'ready'],
])('reads the bridge status %j as %s', (answer, state) => {
  const status = parseBridgeLocalStatus(answer);
  // Hashes are compared whole and in lowercase. "ABCDEF012345" therefore matches, while the
  // shorter "ABCDEF01" counts as another account even though it is the start of the same hash. "no
  // digest" is not hexadecimal, becomes null and cannot cause a mismatch.
  expect(status && localBridgeState(status, 'abcdef012345')).toBe(state);
});

it('rejects invalid bridge responses, and stops waiting after 900 ms', async () => {
  // An array is not accepted as a record, and an explicit installed: false means no bridge even
  // though something answered.
  expect([parseBridgeLocalStatus([]), parseBridgeLocalStatus({ installed: false })]).toEqual([
    null,
    null,
  ]);
  vi.useFakeTimers();
  stubHangingFetch();
  const probe = probeLocalBridge();
  // The stubbed request never finishes, so only the timeout can settle the probe. Advancing
  // exactly 900 ms reaches it.
  await vi.advanceTimersByTimeAsync(900);
  expect(await probe).toBeNull();
});

// The lengths sit at the edges of the 64-byte block. SHA-256 adds at least 9 bytes of padding, so
// 55 bytes still fit one block (55 + 9 = 64), while 56 need a second. The repeated Russian text
// has 120 characters but 240 bytes in UTF-8, which shows that bytes are hashed and not characters.
it.each(['', 'acct_7', 'Ключ ✓'.repeat(20), 'x'.repeat(55), 'x'.repeat(56), 'x'.repeat(64)])(
  'computes the correct SHA-256 hash of %j',
  (text) => {
    // Node's own implementation serves as an independent reference.
    expect(sha256Hex(text)).toBe(createHash('sha256').update(text).digest('hex'));
  },
);

it('computes the hash of the account also without the crypto functions of the browser', () => {
  // Computed before crypto is replaced, so that the second call has a normal result to match.
  const prefix = accountHashPrefix('acct_7');
  vi.stubGlobal('crypto', {});
  expect(accountHashPrefix('acct_7')).toBe(prefix);
  // The length matters because localBridgeState compares the two prefixes for equality and not by
  // their common start.
  expect(prefix).toHaveLength(12);
});

// Missing parts count as zero, and 10 is above 9 because parts are compared as numbers. The part
// "x" is dropped: read as zero, it would make 1.0.3 lower than 1.3 and not equal.
it.each([
  ['v1.2', '1.2.0', 0],
  ['1.10', '1.9', 1],
  ['1.x.3', '1.3', 0],
  ['1.4', '1.4.1', -1],
])('compares the versions %s and %s', (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order);
});

it('offers an update, and requires it only below the minimum supported version', () => {
  const latest: BridgeVersionInfo = { version: '1.6.2', minSupportedVersion: null, pkgUrl: null };
  const strict = { ...latest, minSupportedVersion: '1.5.0' };
  // The optional chaining turns a null result into undefined, which is what the last check expects
  // for all three cases.
  const kindOf = (mac: string, info: BridgeVersionInfo | null) =>
    bridgeUpdateNeeded(mac, info)?.kind;
  expect(kindOf('v1.4.0', strict)).toBe('required');
  expect(kindOf('1.4.0', latest)).toBe('available');
  // The first version is equal to the latest, the second has no digit to compare, and the third
  // has no published version to compare with.
  expect([kindOf('1.6.2', strict), kindOf('new', strict), kindOf('1.0', null)]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

// Upper case in the extension is allowed, and a path on the own host is accepted only under
// /updates/.
it.each([
  ['/updates/bridge/Tolva.pkg', true],
  ['https://files.example/Tolva.PKG', true],
  ['http://files.example/Tolva.pkg', false],
  ['/files/Tolva.pkg', false],
  ['/updates/"onclick=.pkg', false],
])('accepts %s as the address of an installer: %s', async (pkgUrl, isTaken) => {
  stubFetch({ body: { version: 'v2.0', pkgUrl } });
  // The "v" is gone from the version, and the absent minimum becomes null. A bad address costs
  // only the address and does not discard the rest of the file.
  expect(await fetchBridgeVersionInfo()).toEqual({
    version: '2.0',
    minSupportedVersion: null,
    pkgUrl: isTaken ? pkgUrl : null,
  });
});
