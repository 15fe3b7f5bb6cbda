// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { telegramWebOrigins } from '../engine/telegramWeb';
import { TmaBridge } from './TmaBridge';

const root = document.documentElement;
type Post = (name: string, data: string) => void;
let postEvent: ReturnType<typeof vi.fn<Post>>;
beforeEach(() => {
  postEvent = vi.fn<Post>();
  // Clearing `Telegram` makes each bridge install its own receiver. Otherwise it would also call
  // the receiver of the previous test's bridge.
  Object.assign(window, { TelegramWebviewProxy: { postEvent }, Telegram: undefined });
  root.removeAttribute('style');
});

/**
 * Delivers an event the way a Telegram client does. It works only after `boot`, which creates
 * `Telegram.WebView.receiveEvent`.
 */
const receive = (name: string, data?: unknown) => {
  const { Telegram } = window as unknown as {
    Telegram: { WebView: { receiveEvent: (name: string, data: unknown) => void } };
  };
  Telegram.WebView.receiveEvent(name, data);
};

const always = ['ready', 'expand', 'request_viewport'];
/**
 * These need version 6.1, so 6.0 must not receive them.
 */
const since61 = ['set_header_color', 'set_background_color'];
it.each([
  ['6.0', always],
  ['7.7', [...always, ...since61, 'setup_swipe_behavior']],
  ['7.10', [...always, ...since61, 'setup_swipe_behavior', 'set_bottom_bar_color']],
])('sends Telegram version %s only the events that it supports', (version, names) => {
  new TmaBridge(window, version).boot();
  const sent = postEvent.mock.calls.map(([name]) => name.replace('web_app_', ''));
  // Both lists are sorted, so this checks which events are sent but not their order.
  expect(sent.sort()).toEqual(names.sort());
});

it('applies the safe area of Telegram, and passes events on to all listeners', () => {
  const bridge = new TmaBridge(window, '8.0');
  bridge.boot();
  // Each side covers one case: 47.6 is rounded to 48, -3 is negative and becomes 0, the text '12'
  // is converted, and 400 is just past the limit and becomes 0.
  receive('safe_area_changed', { top: 47.6, bottom: -3, left: '12', right: 400 });
  const insets = ['top', 'bottom', 'left', 'right'].map((side) =>
    root.style.getPropertyValue(`--tma73-safe-${side}`),
  );
  expect(insets).toEqual(['48px', '0px', '12px', '0px']);

  const [first, second] = [vi.fn(), vi.fn()];
  // The bridge logs the error of a broken handler, so the spy keeps the test output quiet.
  const failure = vi.spyOn(console, 'error').mockImplementation(() => {});
  // The broken handler is registered first, so the other two run only if its error is caught
  // separately.
  bridge.on('main_button_pressed', () => {
    throw new Error('broken');
  });
  const stop = bridge.on('main_button_pressed', first);
  bridge.on('main_button_pressed', second);
  receive('main_button_pressed');
  stop();
  receive('main_button_pressed');
  // `first` is removed between the two events and sees one of them, while `second` sees both.
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([1, 2]);
  failure.mockRestore();
});

/** Opens a page inside a frame of another origin. */
function openFramedPage(parentOrigin: string) {
  const parent = { postMessage: vi.fn() };
  // This page has neither `TelegramWebviewProxy` nor `external`, so the bridge has to use the
  // parent window.
  const page = Object.assign(new EventTarget(), {
    parent,
    document,
    location: { origin: 'https://tolva.test', ancestorOrigins: [parentOrigin] },
  });
  const bridge = new TmaBridge(page as unknown as Window, '8.0');
  bridge.boot();
  const listener = vi.fn();
  bridge.on('main_button_pressed', listener);
  const sendMessage = (change: object) => {
    const data = JSON.stringify({ eventType: 'main_button_pressed' });
    // `change` comes last and can replace any one field of an otherwise valid message.
    const init = { data, source: parent as unknown as Window, origin: parentOrigin, ...change };
    // The `MessageEvent` constructor accepts only real windows as the source.
    page.dispatchEvent(Object.assign(new Event('message'), init));
  };
  return { parent, listener, sendMessage };
}

it('exchanges messages with a parent page only if it is Telegram', () => {
  const [origin = ''] = telegramWebOrigins;
  const telegram = openFramedPage(origin);
  expect(telegram.parent.postMessage).toHaveBeenCalledWith(expect.any(String), origin);
  // Each change breaks one condition: the sending window, its origin, the data type, and the JSON
  // syntax.
  for (const change of [
    { source: window },
    { origin: 'https://else.test' },
    { data: {} },
    { data: '{' },
  ]) {
    telegram.sendMessage(change);
  }
  expect(telegram.listener).not.toHaveBeenCalled();
  // The unchanged message does arrive, which shows that the ones above were dropped because of
  // their changes.
  telegram.sendMessage({});
  expect(telegram.listener).toHaveBeenCalledOnce();

  const stranger = openFramedPage('https://else.test');
  stranger.sendMessage({});
  // The parent's origin is known here and is not on the list, so no origin is left to post to.
  expect(stranger.parent.postMessage).not.toHaveBeenCalled();
  expect(stranger.listener).not.toHaveBeenCalled();
});
