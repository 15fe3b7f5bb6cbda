// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { stubHangingFetch } from '../../../engine/client/testing/stubFetch';
import {
  detectBridgePlatform,
  localBridgeState,
  parseBridgeLocalStatus,
  probeLocalBridge,
} from './detectBridge';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

// The tablet reports the same platform as the desktop Mac, and only its 5 touch points set it
// apart. The phone's user agent also contains "Mac OS X", so the phone check has to come before
// the Mac check.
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

const linked = { connected: true, permissionsReady: 2 };

// The third row shows that the text "true" does not count as connected. In the fourth, the account
// differs too, but missing permissions are reported first.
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
  // Parsing comes first because it limits the numbers and lowercases the hash, and
  // localBridgeState relies on both.
  const status = parseBridgeLocalStatus(answer);
  expect(status && localBridgeState(status, 'abcdef012345')).toBe(state);
});

it('rejects invalid bridge responses, and stops waiting after 900 ms', async () => {
  expect([parseBridgeLocalStatus([]), parseBridgeLocalStatus({ installed: false })]).toEqual([
    null,
    null,
  ]);
  // Fake timers must be on before the probe starts, or its timeout would run on the real clock.
  vi.useFakeTimers();
  stubHangingFetch();
  const probe = probeLocalBridge();
  await vi.advanceTimersByTimeAsync(900);
  expect(await probe).toBeNull();
});
