// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineError } from '../engine/errors';
import { onPageEvent } from '../engine/pageEvents';
import { I18nProvider } from '../i18n/I18nProvider';
import { rememberInviteToken, usePendingInvite } from '../shell/device/pendingInvites';
import { restoreScreens } from '../shell/screens/testing/restoreScreens';
import { inviteShareText, telegramShareUrl } from './inviteMessage';
import { PendingInviteBanner } from './PendingInviteBanner';
import { addRentedBot, getRentedBots } from './rentedBots';
import { ShareActions } from './ShareActions';
import { SharingErrorNotice } from './SharingNotice';
import { SharingToastHost, showSharingToast } from './SharingToastHost';
import { sharingErrorInfo } from './sharingErrors';
import { timeUntil } from './timeUntil';

// Fake timers and the replaced `navigator` are global, so leaving them in place would affect the
// tests that follow.
afterEach(() => {
  restoreScreens();
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
/**
 * Reads the pending invite through the hook, as a real host would, so removing the invite also
 * removes the banner.
 */
function Banner() {
  const invite = usePendingInvite();
  return invite && <PendingInviteBanner invite={invite} onContinue={() => {}} error="No." />;
}

const show = (node: React.ReactNode) => render(<I18nProvider>{node}</I18nProvider>);

// Covers the accepted forms of a failure: an engine error, a bare code and an unrelated exception.
// "constructor" is a name that plain objects inherit, so it must be treated as an unknown code and
// not as an entry found in a table.
it.each([
  [new EngineError('', 200, 'ERR_INVITE_PAUSED'), 'ERR_INVITE_PAUSED', 'paused'],
  ['HTTP_404', 'HTTP_404', 'retry'],
  ['HTTP_503', 'HTTP_503', 'retry'],
  ['HTTP_403', 'HTTP_403', null],
  ['constructor', 'constructor', 'retry'],
  [new TypeError('a fault of our own'), 'ERR_UPSTREAM_UNAVAILABLE', 'retry'],
])('suggests the right action for the error %s', (failure, code, action) => {
  const info = sharingErrorInfo(failure);
  expect(info).toMatchObject({ code, action });
  // Only checks that there is a real sentence, so the wording can change freely.
  expect(info.text.length).toBeGreaterThan(10);
});

it('leads from an invite link without free places to Explore', () => {
  const listener = vi.fn();
  const stop = onPageEvent('tolva:r19', (detail) => listener(detail));
  const onClose = vi.fn();
  const other = { onTryOther: vi.fn(), onRetry: vi.fn(), cooling: false };
  const info = sharingErrorInfo('ERR_INVITE_EXHAUSTED');
  show(<SharingErrorNotice info={info} onClose={onClose} {...other} />);
  fireEvent.click(screen.getByRole('button', { name: 'Request access' }));
  expect(onClose).toHaveBeenCalledOnce();
  expect(listener).toHaveBeenCalledWith({ view: 'explore' });
  stop();
});

// The second toast appears at 2000 ms and must still be there at 4500 ms, so the timer of the
// first one must not close it. It is gone at 4700 ms, which puts its duration between 2500 and
// 2700 ms.
it('shows each toast for its full duration', () => {
  vi.useFakeTimers();
  show(<SharingToastHost />);
  act(() => showSharingToast('first'));
  act(() => vi.advanceTimersByTime(2000));
  act(() => showSharingToast('second'));
  act(() => vi.advanceTimersByTime(2500));
  expect(screen.getByText('second')).toBeTruthy();
  act(() => vi.advanceTimersByTime(200));
  expect(screen.queryByText('second')).toBeNull();
});

// Browsers reject with AbortError when the user closes the share sheet. That is a choice, so
// nothing is copied. Other failures fall back to the clipboard.
it.each([
  ['AbortError', 0],
  ['NotAllowedError', 1],
])('after the share sheet fails with %s, copies the link %i times', async (name, times) => {
  const writeText = vi.fn(async () => {});
  const share = async () => {
    throw new DOMException('no', name);
  };
  vi.stubGlobal('navigator', { clipboard: { writeText }, share, userAgent: '' });
  show(<ShareActions url="https://tolva.example/i/abcd" />);
  // The asynchronous `act` lets the rejected share and the copy that follows it settle before the
  // count is checked.
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Share…' })));
  expect(writeText).toHaveBeenCalledTimes(times);
});

it('shows the selected link for manual copying when the clipboard is blocked', async () => {
  const link = 'https://tolva.example/i/abcd';
  const writeText = vi.fn().mockRejectedValue(new Error('not allowed'));
  vi.stubGlobal('navigator', { clipboard: { writeText }, userAgent: '' });
  show(<ShareActions compact url={link} />);
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Copy' })));
  const field = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Link' });
  expect(document.activeElement).toBe(field);
  // The selection must span the entire link, so that the user can copy it with one key press.
  expect([field.value, field.selectionStart, field.selectionEnd]).toEqual([link, 0, link.length]);
});

it('builds the invite text and a correctly encoded Telegram share link', () => {
  expect(inviteShareText(' ', 'TLV-AB12-CD')).toBe('Join my bot on Tolva · Code: TLV-AB12-CD');
  // Parsing the result proves the encoding: a raw "&" would split the link into extra parameters,
  // and a raw "#" would cut off the query.
  const url = new URL(telegramShareUrl('https://a.example/i/x?a=1&b#c', 'Аня & Co'));
  expect([...url.searchParams.values()]).toEqual(['https://a.example/i/x?a=1&b#c', 'Аня & Co']);
});

// Minutes round up below an hour, so 61 seconds give 2 min. Above it they round down: 7199 seconds
// are 119.98 minutes and give 1 h 59 min.
it.each([
  [-5, '1 s'],
  [30, '30 s'],
  [61, '2 min'],
  [3600, '1 h 0 min'],
  [7199, '1 h 59 min'],
])('formats a wait of %i seconds as %s', (seconds, left) => {
  const now = new Date(2030, 4, 5, 12, 0).getTime();
  expect(timeUntil(now + seconds * 1000, now).left).toBe(left);
  // One day later is 6 May. The pattern accepts day and month in either order, because that
  // depends on the locale.
  expect(timeUntil(now + 86_400_000, now).when).toMatch(/05.*06|06.*05/);
});

it('keeps a pending invite after "Later", and deletes it with "Remove invite"', () => {
  rememberInviteToken('bot-token');
  const { unmount } = show(<Banner />);
  expect(screen.getByRole('button', { name: 'Retry' })).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Later' }));
  expect(screen.queryByRole('region')).toBeNull();
  // Mounting the banner again shows that "Later" hid only that instance and left the stored invite
  // alone.
  unmount();
  show(<Banner />);
  fireEvent.click(screen.getByRole('button', { name: 'Remove invite' }));
  expect(screen.queryByRole('region')).toBeNull();
  expect(localStorage.getItem('tolva_pending_invite_v1')).toBeNull();
});

it('remembers the last fifty rented bots without duplicates', () => {
  // Adds 51 bots, so the oldest, "bot-0", drops out. Adding "bot-7" again must not push out
  // "bot-1" as well.
  for (let number = 0; number <= 50; number += 1) addRentedBot(`bot-${number}`);
  addRentedBot('bot-7');
  expect(getRentedBots()).toHaveLength(50);
  expect(getRentedBots()[0]).toBe('bot-1');
});
