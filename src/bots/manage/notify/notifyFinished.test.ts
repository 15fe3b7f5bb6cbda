// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { createStore } from '../../../engine/store';
import { makeBot } from '../../../shell/engineState/testEngine';
import type { WorkspaceValues } from '../../../shell/stores/types';
import { setBotNotify } from './botNotify';
import { closeNotificationOnceRead, notifyFinished } from './notifyFinished';

beforeEach(() => localStorage.clear());

describe('the notification', () => {
  const notified = vi.fn();
  // The mocked getter reads this on each access, so a test can still change it after the setup.
  let isHidden: boolean;
  // Keeps the created notifications, so that a test can call their click handler.
  let shown: Notice[];
  class Notice {
    static permission = 'granted';
    onclick: (() => void) | null = null;
    close = vi.fn();
    constructor(title: string, options: NotificationOptions) {
      notified(title, options.tag);
      shown.push(this);
    }
  }
  beforeEach(() => {
    notified.mockClear();
    shown = [];
    isHidden = true;
    // One of the cases below sets this to 'denied', which would otherwise carry over to later
    // tests.
    Notice.permission = 'granted';
    vi.stubGlobal('Notification', Notice);
    vi.spyOn(document, 'hidden', 'get').mockImplementation(() => isHidden);
    // The outer hook that clears the storage runs before this one, so the setting survives.
    setBotNotify('a', true);
  });
  afterEach(() => vi.unstubAllGlobals());
  const finish = (openThread = vi.fn()) =>
    notifyFinished({ bot: makeBot('a'), threadId: 't' }, openThread);

  it('opens the conversation that has finished', () => {
    // jsdom does not implement `window.focus()`, which the click handler calls first.
    vi.spyOn(window, 'focus').mockImplementation(() => {});
    const openThread = vi.fn();
    finish(openThread);
    expect(notified).toHaveBeenCalledExactlyOnceWith('a', 'tolva-r18-a');
    shown[0]?.onclick?.();
    expect(openThread).toHaveBeenCalledWith('a', 't');
  });

  // The setup meets all conditions for a notification, and each case breaks exactly one of them.
  it.each<[string, () => void]>([
    ['the page is visible', () => (isHidden = false)],
    ['notifications are off for the bot', () => setBotNotify('a', false)],
    ['the browser denies permission', () => (Notice.permission = 'denied')],
    [
      'the browser does not support notifications',
      () => Reflect.deleteProperty(window, 'Notification'),
    ],
  ])('is not shown when %s', (_, change) => {
    change();
    finish();
    expect(notified).not.toHaveBeenCalled();
  });

  it('is created by the service worker if pages cannot create notifications', async () => {
    const showNotification = vi.fn(async () => {});
    // Behaves like mobile browsers: the permission is granted, so the code gets as far as the
    // constructor, which then throws.
    class PhoneNotice {
      static permission = 'granted';
      constructor() {
        throw new TypeError('Illegal constructor');
      }
    }
    vi.stubGlobal('Notification', PhoneNotice);
    // `ready` is a promise, so the notification is requested only after `finish()` has returned.
    // The test has to wait for it.
    vi.stubGlobal('navigator', { serviceWorker: { ready: Promise.resolve({ showNotification }) } });
    finish();
    await vi.waitFor(() => expect(showNotification).toHaveBeenCalledWith('a', expect.anything()));
  });
});

describe('a shown notification', () => {
  const row = (read: boolean) => ({ read, origin: { botId: 'a', threadId: 't' } }) as InboxItem;
  const values = (inbox: InboxItem[], inboxError: string | null = null) =>
    ({ inbox, inboxError }) as WorkspaceValues;
  // The code waits 15 seconds for an answer to appear in the inbox, which the fake clock skips.
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  // Each row has the inbox states to apply in order and whether the notification is closed. With
  // an empty inbox throughout, only the timer can close it. With 'offline', the timer runs out
  // too, but an inbox that failed to load does not prove that the answer was read.
  it.each<[string, WorkspaceValues[], boolean]>([
    ['is closed when the answer is read later', [values([row(false)]), values([row(true)])], true],
    ['is closed when the answer was already read on another device', [values([])], true],
    ['stays while the answer is unread', [values([row(false)]), values([row(false)])], false],
    ['stays while the inbox cannot be loaded', [values([], 'offline')], false],
  ])('%s', (_, steps, isGone) => {
    // The watch starts with an empty inbox, so an unread row must first arrive before its
    // disappearance counts as reading.
    const inbox = createStore(values([]));
    const withdraw = vi.fn();
    closeNotificationOnceRead(inbox, 't', withdraw);
    for (const step of steps) inbox.set(step);
    // 60 seconds are well past the delay of 15, so a pending timer has fired by now.
    vi.advanceTimersByTime(60_000);
    // Exactly one call also shows that closing on a read answer cancels the timer.
    expect(withdraw).toHaveBeenCalledTimes(isGone ? 1 : 0);
  });
});
