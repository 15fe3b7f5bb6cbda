// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { clearPendingInvite, getPendingInvite } from '../device/pendingInvites';
import { getRefCreator } from '../device/sharingLinks';
import { lazyFunctions } from '../screens/lazyFunctions';
import { readEntry } from './readEntry';
import { getPairMacReturnPath } from './returnAfterSignIn';

// readEntry marks the root element when it detects a Telegram launch and never removes the mark,
// so it is deleted here, or it would reach the tests that follow.
beforeEach(() => {
  sessionStorage.clear();
  clearPendingInvite();
  delete document.documentElement.dataset.tma;
});

/**
 * The shortest token that readEntry accepts: its pattern wants 16 to 256 characters, so "short"
 * with 5 is refused.
 */
const qr = 'q'.repeat(16);
/**
 * The app props for an address without any pairing data. Each row names only what differs from
 * them.
 */
const plain = { initialPairingCode: null, pairWithoutCodeR12: false, pairQrR15: null };
const app = (change = {}) => ({ root: 'app', app: { ...plain, ...change } });

/**
 * Changes the address without a navigation, runs readEntry on it, and reads the address again
 * afterwards, so the result shows what readEntry left of it. Functions in `tasks` replace single
 * entries of lazyFunctions.
 */
function open(address: string, tasks = {}) {
  window.history.replaceState(null, '', address);
  const entry = readEntry(window, { ...lazyFunctions, ...tasks });
  const { pathname, search, hash } = window.location;
  return { entry, address: pathname + search + hash };
}

// The third column is the address left afterwards; undefined skips that check. A thread link needs
// both parameters, so `/?bot=b` stays as it is. For `#qr=%E0` decodeURIComponent throws, which
// counts as no token, and the page pairs without a code. A valid token switches that off, although
// the fragment has no `code`.
it.each([
  ['/?a=1#x', app(), '/?a=1#x'],
  ['/?bot=b&thread=t%261&a=1#x', app(), '/?a=1#x'],
  ['/?bot=b', app(), '/?bot=b'],
  ['/i/abcd', app(), '/'],
  ['/invite/bot/abcd/?ref=anna', app(), '/'],
  ['/invite/bot/abc', app(), '/invite/bot/abc'],
  ['/g/ab.~/', app(), '/'],
  ['/g/abc', app(), '/g/abc'],
  ['/bots/', { root: 'showcase', slug: null }, '/bots/'],
  ['/BOTS/My-Bot', { root: 'showcase', slug: 'My-Bot' }, '/BOTS/My-Bot'],
  ['/bots/-x', app(), '/bots/-x'],
  ['/pair#code=abc', app({ initialPairingCode: 'abc' }), '/'],
  ['/pair', app({ pairWithoutCodeR12: true }), '/'],
  [`/pair#qr=${qr}`, app({ pairQrR15: qr }), '/'],
  ['/pair#qr=short', app({ pairWithoutCodeR12: true }), '/'],
  ['/pair#qr=%E0', app({ pairWithoutCodeR12: true }), '/'],
  ['/x?a=1#code=%E0', app(), '/x?a=1'],
  ['/pair-mac/?code=abcd-1234', { root: 'pairMac', userCode: 'ABCD-1234' }, undefined],
  ['/pair-mac?code=abc', { root: 'pairMac', userCode: null }, undefined],
])('selects the start page for the address %s', (address, expected, left) => {
  const result = open(address);
  expect(result.entry).toMatchObject(expected);
  if (left) expect(result.address).toBe(left);
});

it.each([
  ['/pair-mac?code=ABCD-1234', '/pair-mac?code=ABCD-1234'],
  ['/pair-mac?code=ABC', null],
  ['//elsewhere.example/pair-mac?code=ABCD-1234', null],
  ['javascript:alert(1)', null],
  ['/', null],
])('after signing in for %s, returns to %s', (next, expected) => {
  // Encoding keeps the inner `?` and `=` inside the one `next` value. `ABC` passes the path
  // pattern but not USER_CODE, and the address with two slashes already fails the pattern, which
  // is anchored at `/pair-mac`.
  expect(getPairMacReturnPath(`?next=${encodeURIComponent(next)}`)).toBe(expected);
});

it('stores the invite and its referrer before cleaning the address', () => {
  open('/i/abcd?ref=anna');
  expect(getPendingInvite()).toMatchObject({ kind: 'bot', token: 'abcd' });
  expect(getRefCreator()).toBe('anna');
  open('/i/efgh?ref=x');
  expect(getRefCreator()).toBe('anna');
});

it('inside Telegram, removes the fragment and ignores pairing and link codes', () => {
  const takeTmaLinkCode = vi.fn();
  const launch = { data: '1' };
  // The fragment contains `tgWebApp`, so it is dropped whole before the pairing code is read, and
  // `code=abc` has no effect. The query stays, because a launch skips takeTmaLinkCode.
  const { entry, address } = open('/?tmaLinkCode=abcd#tgWebAppData=1&code=abc', {
    detectTmaLaunch: () => launch,
    takeTmaLinkCode,
  });
  expect(entry).toMatchObject({ root: 'telegram', launch, app: plain, linkCode: null });
  expect(address).toBe('/?tmaLinkCode=abcd');
  expect(takeTmaLinkCode).not.toHaveBeenCalled();
  expect(document.documentElement.dataset.tma).toBe('1');
});

it('reads a Telegram link code, except on the public and the pairing pages', () => {
  // Saving does nothing here, so each address gets its code from the stub and not from an earlier
  // one.
  const tasks = { takeTmaLinkCode: () => 'link', saveTmaLinkCode: async () => {} };
  expect(open('/', tasks).entry.linkCode).toBe('link');
  expect(open('/bots', tasks).entry.linkCode).toBeNull();
  expect(open('/pair-mac', tasks).entry.linkCode).toBeNull();
});

it.each(['/bots', '/pair-mac'])('keeps the link code of %s for the next page', async (path) => {
  open(`${path}?tmaLinkCode=ABCD`);
  // readEntry does not wait for the code to be saved, so the test waits until the address is
  // empty. The second address has no code, which leaves storage as its source.
  await vi.waitFor(() => expect(window.location.search).toBe(''));
  expect(window.location.pathname).toBe(path);
  expect(open('/').entry.linkCode).not.toBeNull();
});

it('handles links of the desktop app, except on the page for pairing a computer', () => {
  const installBridgeDeepLinks = vi.fn();
  // The pairing page comes first: the mock counts across both addresses, so the single call at the
  // end must come from `/`.
  open('/pair-mac', { installBridgeDeepLinks });
  expect(installBridgeDeepLinks).not.toHaveBeenCalled();
  open('/', { installBridgeDeepLinks });
  expect(installBridgeDeepLinks).toHaveBeenCalledOnce();
});
