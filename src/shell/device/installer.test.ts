/*
 * Covers how the platform is guessed from the user agent, how client hints correct that guess, and
 * which download path results. The detection functions take plain objects in place of `navigator`,
 * so each row describes a whole browser.
 */
import { expect, it } from 'vitest';
import { detectPlatform, installerUrl, isMobileDevice, refinePlatform } from './installer';

// The same Macintosh user agent appears twice: 5 touch points make it an iPad, 0 leave it a Mac.
// The `mac-universal` row also needs a test environment whose GPU name does not contain "Apple".
it.each([
  ['Mozilla/5.0 (Linux; Android 15) Mobile', 'Linux armv8l', 5, 'android'],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18)', 'iPhone', 5, 'ios'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 'MacIntel', 5, 'ios'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', 'Win32', 0, 'windows'],
  ['Mozilla/5.0 (Macintosh; x86_64)', 'MacIntel', 0, 'mac-intel'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 'MacIntel', 0, 'mac-universal'],
  ['Mozilla/5.0 (X11; Linux x86_64)', 'Linux x86_64', 0, 'linux'],
])(
  'detects the platform of %s on %s with %i touch points as %s',
  (userAgent, platform, maxTouchPoints, kind) => {
    expect(detectPlatform({ userAgent, platform, maxTouchPoints })).toBe(kind);
  },
);

// Without an architecture the known Mac platform is kept. An unknown mobile system keeps `ios`,
// but turns `linux` into the general `mobile`.
it.each([
  ['mac-universal', { platform: 'macOS', architecture: 'arm' }, 'mac-arm'],
  ['mac-universal', { platform: 'macOS', architecture: 'x86' }, 'mac-intel'],
  ['mac-universal', { platform: 'macOS' }, 'mac-universal'],
  ['linux', { platform: 'Windows' }, 'windows'],
  ['linux', { platform: 'Android', mobile: true }, 'android'],
  ['ios', { platform: 'Other', mobile: true }, 'ios'],
  ['linux', { platform: 'Other', mobile: true }, 'mobile'],
] as const)('refines the platform %s with the hints %o to %s', (known, hints, platform) => {
  expect(refinePlatform(known, hints)).toBe(platform);
});

it('builds the installer address for each system', () => {
  const path = '/api/desktop/download?platform=';
  expect(installerUrl('mac-universal')).toBe(`${path}mac&arch=universal&format=pkg`);
  expect(installerUrl('mac-arm', 'dmg')).toBe(`${path}mac&arch=arm64&format=dmg`);
  expect(installerUrl('windows')).toBe(`${path}win&arch=x64&format=exe`);
});

// The Windows user agent matches neither phone pattern, so 10 touch points alone do not matter and
// the pointer is not queried.
it('does not treat a computer with a touch screen as a phone', () => {
  const touched = { userAgent: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64)', maxTouchPoints: 10 };
  expect(isMobileDevice(touched)).toBe(false);
  expect(isMobileDevice({ userAgent: 'Mozilla/5.0 (Linux; Android 15)', maxTouchPoints: 5 })).toBe(
    true,
  );
});
