// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { isLocalDesktopHost, localComputerNotice } from './localHost';
import type { ComputerRow } from './records/types';

// Keeps the stubbed web domain from reaching the next case.
afterEach(() => vi.unstubAllEnvs());

it('returns the required action only for a local computer that is disconnected', () => {
  const host = {
    local: { connected: true, actionTitle: 'Open the app', actionDetail: 'Then wait' },
  };
  // The row overrides the host field by field: its `connected` and title win, while the missing
  // detail still comes from the host.
  const row = { connected: false, actionTitle: 'Wake it' } as ComputerRow;
  expect(localComputerNotice(host, row)).toEqual({
    connected: false,
    actionTitle: 'Wake it',
    actionDetail: 'Then wait',
  });
  // Without a row the host counts as connected, so there is nothing to do. The next case is
  // disconnected but has no text to show.
  expect(localComputerNotice(host, undefined)).toBeNull();
  expect(localComputerNotice({ local: { connected: false } }, undefined)).toBeNull();
});

// A given flag overrides what the address suggests, as in the third and fourth rows. In the last
// row the host name, without its final dot, lies below the web domain, which rules out a desktop
// before the flag is read.
it.each([
  ['http://127.0.0.1:18899', undefined, true],
  ['https://home.example', undefined, false],
  ['https://home.example', false, true],
  ['http://localhost', true, false],
  ['https://app.tolva.example.', false, false],
])('detects a local desktop from %s and the cloud host flag (%s): %s', (url, isCloud, isLocal) => {
  vi.stubEnv('VITE_TOLVA_WEB_DOMAIN', 'tolva.example');
  const host = isCloud === undefined ? undefined : { isCloudHost: isCloud };
  expect(isLocalDesktopHost(host, new URL(url) as unknown as Location)).toBe(isLocal);
});
