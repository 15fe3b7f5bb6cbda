import { expect, it } from 'vitest';
import { detectPlatform } from './installer';

it.each([
  ['Mozilla/5.0 (Linux; Android 15) Mobile', 'Linux armv8l', 5, 'android'],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18)', 'iPhone', 5, 'ios'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 'MacIntel', 5, 'ios'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', 'Win32', 0, 'windows'],
  ['Mozilla/5.0 (Macintosh; x86_64)', 'MacIntel', 0, 'mac-intel'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 'MacIntel', 0, 'mac-universal'],
  ['Mozilla/5.0 (X11; Linux x86_64)', 'Linux x86_64', 0, 'linux'],
])('%s is %s with %i fingers: %s', (userAgent, platform, maxTouchPoints, kind) => {
  expect(detectPlatform({ userAgent, platform, maxTouchPoints })).toBe(kind);
});
