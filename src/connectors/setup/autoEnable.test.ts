// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { onPageEvent } from '../../engine/pageEvents';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { fakeServers } from '../testing/fakeServers';
import { holdAutoEnable, recheckPendingOAuth } from './autoEnable';
import { isPendingOAuth, markPendingOAuth } from './pendingOAuth';

const signedIn = { authState: 'Signed-In' };

beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
  markPendingOAuth('notion');
});

it.each<[string, Partial<McpServer>, object, string[], boolean]>([
  [
    'switches on what can be read',
    signedIn,
    { ok: true, toolsCount: 3 },
    ['test', 'turn on'],
    false,
  ],
  ['leaves off what has no tools, for good', signedIn, { ok: true }, ['test'], false],
  ['tries again what failed', signedIn, { ok: false, error: 'down' }, ['test'], true],
  ['waits for the sign-in', { authState: 'required' }, {}, [], true],
  ['lets be what is on', { ...signedIn, enabled: true }, {}, [], false],
])('after a sign-in: %s', async (_, server, result, expected, isStillPending) => {
  const workspace = fakeServers({
    servers: [{ id: 'notion', ...server }],
    test: () => result as never,
  });
  const told: unknown[] = [];
  const stop = onPageEvent('tolva:oauth-auto-on-seq64', (detail) => told.push(detail));
  await recheckPendingOAuth(workspace);
  stop();
  expect(workspace.sent.map((call) => call.replace(' notion', ''))).toEqual(expected);
  expect(isPendingOAuth('notion')).toBe(isStillPending);
  expect(told).toEqual(expected.includes('turn on') ? [{ id: 'notion', name: 'Notion' }] : []);
});

it('turns on each server only once when two checks run at the same time', async () => {
  const workspace = fakeServers({ servers: [{ id: 'notion', ...signedIn }] });
  await Promise.all([recheckPendingOAuth(workspace), recheckPendingOAuth(workspace)]);
  expect(workspace.sent).toEqual(['test notion', 'turn notion on']);
});

it('turns on no server while the catalogue is open', async () => {
  const workspace = fakeServers({
    servers: [{ id: 'notion', ...signedIn }],
    test: () => {
      holdAutoEnable(true);
      return { ok: true, toolsCount: 1 };
    },
  });
  await recheckPendingOAuth(workspace);
  await recheckPendingOAuth(workspace);
  holdAutoEnable(false);
  expect(workspace.sent).toEqual(['test notion']);
  expect(isPendingOAuth('notion')).toBe(true);
});
