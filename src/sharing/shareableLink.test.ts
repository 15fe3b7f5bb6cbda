// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { getLinkAudience, setReachableOrigin, useShareableLink } from './shareableLink';

// A subdomain of localhost counts as this computer too. The Tailscale suffix is tested before the
// private address check, so such a host is never reported as 'home'.
test.each([
  ['http://localhost:18899/g/a', 'here'],
  ['http://friend.localhost:18899/g/a', 'here'],
  ['http://192.168.1.5:18899/g/a', 'home'],
  ['https://desk.tail.ts.net/g/a', 'devices'],
  ['https://tolva.example/g/a', 'everybody'],
])('detects the audience of the link %s', (url, audience) => {
  expect(getLinkAudience(url)).toBe(audience);
});

test('replaces a local address in a link with the reachable address of the computer', () => {
  // The origin is kept in a module-level store, so it stays set for the following renders.
  setReachableOrigin('http://192.168.1.5:18899');
  const shown = (url: string) => renderHook(() => useShareableLink(url)).result.current;
  expect(shown('http://127.0.0.1:18899/i/a?x=1#code')).toBe(
    'http://192.168.1.5:18899/i/a?x=1#code',
  );
  // A public host is returned untouched, although an origin is set.
  expect(shown('https://tolva.example/i/a')).toBe('https://tolva.example/i/a');
  expect(shown('')).toBe('');
});
