// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { onPageEvent } from '../../engine/pageEvents';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { fakeServers } from '../testing/fakeServers';
import { holdAutoEnable, recheckPendingOAuth } from './autoEnable';
import { isPendingOAuth, markPendingOAuth } from './pendingOAuth';

/**
 * Spread into the server records below to mark the sign-in as completed.
 */
const signedIn = { authState: 'Signed-In' };

// Both storages are emptied before the mark is set, so each test begins with notion as its one
// pending sign-in.
beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
  markPendingOAuth('notion');
});

// The columns are the title, the server record, the result of its test, the expected calls, and
// whether the sign-in is still pending afterwards.
it.each<[string, Partial<McpServer>, object, string[], boolean]>([
  [
    'enables a server with tools',
    signedIn,
    { ok: true, toolsCount: 3 },
    ['test', 'turn on'],
    false,
  ],
  [
    'leaves a server without tools disabled and does not check it again',
    signedIn,
    { ok: true },
    ['test'],
    false,
  ],
  [
    'checks a server again later if the test fails',
    signedIn,
    { ok: false, error: 'down' },
    ['test'],
    true,
  ],
  ['waits while the sign-in is still required', { authState: 'required' }, {}, [], true],
  [
    'does not change a server that is already enabled',
    { ...signedIn, enabled: true },
    {},
    [],
    false,
  ],
])('after a sign-in: %s', async (_, server, result, expected, isStillPending) => {
  const workspace = fakeServers({
    servers: [{ id: 'notion', ...server }],
    // The cast lets a row give an incomplete result, such as an empty object where no test should
    // run.
    test: () => result as never,
  });
  const receivedEvents: unknown[] = [];
  const stop = onPageEvent('tolva:oauth-auto-on-seq64', (detail) => receivedEvents.push(detail));
  await recheckPendingOAuth(workspace);
  stop();
  // Removing the id turns 'turn notion on' into 'turn on', so the rows can list short names.
  expect(workspace.sent.map((call) => call.replace(' notion', ''))).toEqual(expected);
  expect(isPendingOAuth('notion')).toBe(isStillPending);
  // The page event is expected only after the server was really turned on. Its name comes from the
  // connector, not from the id.
  expect(receivedEvents).toEqual(
    expected.includes('turn on') ? [{ id: 'notion', name: 'Notion' }] : [],
  );
});

it('turns on each server only once when two checks run at the same time', async () => {
  const workspace = fakeServers({ servers: [{ id: 'notion', ...signedIn }] });
  // The first call sets its flag before it waits for anything, so the second one returns at once
  // with an empty list.
  await Promise.all([recheckPendingOAuth(workspace), recheckPendingOAuth(workspace)]);
  expect(workspace.sent).toEqual(['test notion', 'turn notion on']);
});

it('turns on no server while the catalogue is open', async () => {
  const workspace = fakeServers({
    servers: [{ id: 'notion', ...signedIn }],
    // The hold begins during the test, after the check at the start has already passed. Only the
    // second look at the hold, just before the server is enabled, can stop it here.
    test: () => {
      holdAutoEnable(true);
      return { ok: true, toolsCount: 1 };
    },
  });
  await recheckPendingOAuth(workspace);
  // This run stops before testing, which is why one test call is expected in total.
  await recheckPendingOAuth(workspace);
  // The hold is counted in the module and would carry over into later tests.
  holdAutoEnable(false);
  expect(workspace.sent).toEqual(['test notion']);
  expect(isPendingOAuth('notion')).toBe(true);
});
