// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import {
  clearPendingOAuth,
  isPendingOAuth,
  markPendingOAuth,
  OAUTH_PENDING_KEY,
  OAUTH_PENDING_TTL_MS,
  parseOAuthReturn,
  pendingOAuthReturnServer,
  readPendingOAuth,
} from './pendingOAuth';

// The code under test reads and writes both storages, so an entry left in either one would leak
// into the next test.
beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
});

// `matched` depends only on whether `oauth_done` is present. The last row therefore keeps its
// `server` parameter, while a failed or invalid return still loses both.
it.each([
  ['?oauth_done=1&server=Notion&x=1', 'notion', '?x=1', true],
  ['oauth_done=1&server=%20linear%20', 'linear', '', true],
  ['?oauth_done=0&server=notion', null, '', true],
  ['?oauth_done=1&server=../x', null, '', true],
  ['?oauth_done=1', null, '', true],
  ['?server=notion', null, '?server=notion', false],
])('reads the return address %s', (search, serverId, cleanedSearch, matched) => {
  expect(parseOAuthReturn(search)).toEqual({ serverId, cleanedSearch, matched });
});

it('remembers a sign-in for half an hour, in local or session storage', () => {
  const now = 1_000_000_000_000;
  const store = (storage: Storage, pending: unknown) =>
    storage.setItem(OAUTH_PENDING_KEY, JSON.stringify(pending));
  // `edge` is exactly as old as the limit and is kept, but one millisecond more drops `old`. A
  // start 60 seconds ahead is accepted, 61 seconds is not.
  store(window.localStorage, {
    both: now - 500,
    edge: now - OAUTH_PENDING_TTL_MS,
    old: now - OAUTH_PENDING_TTL_MS - 1,
    early: now + 60_000,
    never: now + 61_000,
    'Bad Id': now,
    text: 'soon',
  });
  store(window.sessionStorage, { both: now - 100, here: now });
  // `both` keeps its first place from local storage but takes the later time from session storage,
  // which is read second.
  expect([...readPendingOAuth(now)]).toEqual([
    ['both', now - 100],
    ['edge', now - OAUTH_PENDING_TTL_MS],
    ['early', now + 60_000],
    ['here', now],
  ]);
  // Neither an array nor broken JSON may throw; both count as no pending sign-ins.
  store(window.localStorage, [now]);
  window.sessionStorage.setItem(OAUTH_PENDING_KEY, '{broken');
  expect(readPendingOAuth(now).size).toBe(0);
});

it('accepts a return only for a sign-in that was started in this browser', () => {
  const search = '?oauth_done=1&server=notion';
  expect(pendingOAuthReturnServer(search)).toBeNull();
  markPendingOAuth('notion');
  markPendingOAuth('Not An Id');
  expect(pendingOAuthReturnServer(search)).toBe('notion');
  clearPendingOAuth('notion');
  expect(isPendingOAuth('notion')).toBe(false);
  expect(window.localStorage).toHaveLength(0);
});

it('uses session storage if local storage is blocked', () => {
  // Keeps the real method before the spy replaces it, since the mock would otherwise call itself.
  const write = Storage.prototype.setItem;
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, ...entry) {
    if (this === window.localStorage) throw new Error('blocked');
    write.apply(this, entry);
  });
  markPendingOAuth('notion');
  expect(isPendingOAuth('notion')).toBe(true);
});
