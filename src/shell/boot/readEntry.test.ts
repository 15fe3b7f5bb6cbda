// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { clearPendingInvite, getPendingInvite } from '../device/pendingInvites';
import { getRefCreator } from '../device/sharingLinks';
import { lazyFunctions } from '../screens/lazyFunctions';
import { readEntry } from './readEntry';
import { getPairMacReturnPath } from './returnAfterSignIn';

beforeEach(() => {
  sessionStorage.clear();
  clearPendingInvite();
  delete document.documentElement.dataset.tma;
});

const qr = 'q'.repeat(16);
const plain = { initialPairingCode: null, pairWithoutCodeR12: false, pairQrR15: null };
const app = (change = {}) => ({ root: 'app', app: { ...plain, ...change } });

function open(address: string, tasks = {}) {
  window.history.replaceState(null, '', address);
  const entry = readEntry(window, { ...lazyFunctions, ...tasks });
  const { pathname, search, hash } = window.location;
  return { entry, address: pathname + search + hash };
}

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
])('opens %s', (address, expected, left) => {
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
])('after signing in for %s goes on at %s', (next, expected) => {
  expect(getPairMacReturnPath(`?next=${encodeURIComponent(next)}`)).toBe(expected);
});

it('keeps an invite and who recommended it before it cleans the address', () => {
  open('/i/abcd?ref=anna');
  expect(getPendingInvite()).toMatchObject({ kind: 'bot', token: 'abcd' });
  expect(getRefCreator()).toBe('anna');
  open('/i/efgh?ref=x');
  expect(getRefCreator()).toBe('anna');
});

it('drops the whole fragment inside Telegram, and takes no code from it', () => {
  const takeTmaLinkCode = vi.fn();
  const launch = { data: '1' };
  const { entry, address } = open('/?tmaLinkCode=abcd#tgWebAppData=1&code=abc', {
    detectTmaLaunch: () => launch,
    takeTmaLinkCode,
  });
  expect(entry).toMatchObject({ root: 'telegram', launch, app: plain, linkCode: null });
  expect(address).toBe('/?tmaLinkCode=abcd');
  expect(takeTmaLinkCode).not.toHaveBeenCalled();
  expect(document.documentElement.dataset.tma).toBe('1');
});

it('offers a Telegram link everywhere but on the public pages', () => {
  const tasks = { takeTmaLinkCode: () => 'link' };
  expect(open('/', tasks).entry.linkCode).toBe('link');
  expect(open('/bots', tasks).entry.linkCode).toBeNull();
  expect(open('/pair-mac', tasks).entry.linkCode).toBeNull();
});

it('listens for links of the desktop app, except where a computer is being paired', () => {
  const installBridgeDeepLinks = vi.fn();
  open('/pair-mac', { installBridgeDeepLinks });
  expect(installBridgeDeepLinks).not.toHaveBeenCalled();
  open('/', { installBridgeDeepLinks });
  expect(installBridgeDeepLinks).toHaveBeenCalledOnce();
});
