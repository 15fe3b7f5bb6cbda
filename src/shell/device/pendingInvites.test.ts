// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { pendingInviteCode, pendingInviteLabel } from './inviteLabels';
import {
  capturePendingRoomLink,
  clearPendingInvite,
  getPendingInvite,
  rememberInviteToken,
  usePendingInvite,
} from './pendingInvites';
import { normalizeInviteInput } from './sharingLinks';

const day = 24 * 60 * 60 * 1000;
/**
 * The fixed start of the fake clock, so that ages and expiry limits can be computed exactly.
 */
const now = new Date('2026-03-01T12:00:00Z').getTime();
/**
 * Sets the path without a navigation, which is where `capturePendingRoomLink` looks for the token.
 */
const open = (address: string) => window.history.replaceState(null, '', address);

beforeEach(() => {
  vi.useFakeTimers({ now });
  sessionStorage.clear();
  // Also resets the room invite held in the module's memory, which would otherwise carry over from
  // one test to the next.
  clearPendingInvite();
});
afterEach(() => vi.useRealTimers());

it('returns the newest pending invite, and the older one after it has expired', () => {
  open('/g/room-token/');
  expect(capturePendingRoomLink(window)).toBe('room-token');
  expect(window.location.pathname).toBe('/');
  rememberInviteToken('bot-token');
  expect(getPendingInvite()).toMatchObject({ kind: 'bot', token: 'bot-token' });
  // An invite that is exactly one day old still counts, because expiry requires an age greater
  // than the lifetime.
  expect(getPendingInvite(now + day)).toMatchObject({ kind: 'bot' });

  // The invite to the bot has expired, so the invite to the room is returned.
  sessionStorage.setItem('tolva_pending_invite_v1', `{"token":"bot-token","at":${now - day - 1}}`);
  expect(getPendingInvite()).toMatchObject({ kind: 'room', token: 'room-token' });
  // Reading is what removes the expired record; no timer does it.
  expect(sessionStorage.getItem('tolva_pending_invite_v1')).toBeNull();
});

// The clock may be off by up to 60 seconds: 30 seconds ahead is kept, 120 seconds ahead is
// dropped. A time that is not a number is replaced by the current time, so that invite counts as
// new.
it.each([
  ['a time slightly in the future', now + 30_000, true],
  ['a time far in the future', now + 120_000, false],
  ['an invalid time', 'yesterday', true],
])('keeps or drops a stored invite with %s', (_, at, isKept) => {
  sessionStorage.setItem('tolva_pending_invite_v1', JSON.stringify({ token: 'abcd', at }));
  expect(getPendingInvite() !== null).toBe(isKept);
});

it('restores a pending invite in a new tab, until it is cleared', () => {
  rememberInviteToken('bot-token');
  // Imitates a new tab: the tab storage is empty, while the copy in the device storage remains.
  sessionStorage.clear();
  expect(getPendingInvite()).toMatchObject({ kind: 'bot', token: 'bot-token' });
  clearPendingInvite();
  expect(getPendingInvite()).toBeNull();
});

it('removes a pending invite that was cleared in another tab', () => {
  rememberInviteToken('bot-token');
  sessionStorage.clear();
  const { result, unmount } = renderHook(usePendingInvite);
  expect(result.current).toMatchObject({ token: 'bot-token' });
  localStorage.clear();
  // Clearing the storage fires no event in the same window, so the test sends the one that another
  // tab would cause.
  act(() => void window.dispatchEvent(new Event('storage')));
  expect(result.current).toBeNull();
  unmount();
});

it('keeps a room link when storage is blocked, and clears each kind of invite separately', () => {
  const blocked = () => {
    throw new Error('blocked');
  };
  // Spying on the prototype blocks the tab and device storage alike, which leaves the copy in
  // memory as the only one.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(blocked);
  open('/g/room-token');
  capturePendingRoomLink(window);
  // Clearing the bot invite must not touch the room invite in memory.
  clearPendingInvite('bot');
  expect(getPendingInvite()).toMatchObject({ kind: 'room' });
  clearPendingInvite('room');
  expect(getPendingInvite()).toBeNull();
});

it('shows a short code completely, and only the beginning of a long token', () => {
  const invite = (kind: 'bot' | 'room', token: string) => ({ kind, token, at: now });
  expect(pendingInviteLabel(invite('bot', 'tlv-ab12-cd'))).toBe('TLV-AB12-CD');
  expect(pendingInviteLabel(invite('bot', 'longtoken123'))).toBe('long…');
  expect(pendingInviteCode(invite('room', 'abc.d'))).toBe('/g/abc.d');
});

// Only short codes are put in upper case; the token of a link keeps its case. A showcase link
// holds no invite, so it comes back unchanged.
it.each([
  ['  ', ''],
  [' tlv-ab12-cd ', 'TLV-AB12-CD'],
  ['https://tolva.example/i/Token_1/', 'Token_1'],
  ['https://tolva.example/bots/scout', 'https://tolva.example/bots/scout'],
  ['Token_1', 'Token_1'],
])('extracts the invite code from "%s"', (text, expected) => {
  expect(normalizeInviteInput(text)).toBe(expected);
});
