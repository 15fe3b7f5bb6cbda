// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useMobileKeyboard } from './useMobileKeyboard';

/**
 * Stands in for the visual viewport. Extending EventTarget lets the hook's real listeners receive
 * the events dispatched below.
 */
class Area extends EventTarget {
  height = 800;
  offsetTop = 0;
}
let area: Area;
const root = document.documentElement;

beforeEach(() => {
  vi.useFakeTimers();
  // The root element outlives each test, so styles left by an earlier one must go.
  root.removeAttribute('style');
  area = new Area();
  vi.stubGlobal('visualViewport', area);
  vi.stubGlobal('innerHeight', 800);
  document.body.innerHTML = `<div class="app-shell--mobile-w1"><div class="chat-feed"></div></div>
    <input id="a"><textarea id="b"></textarea><input id="check" type="checkbox">`;
});

afterEach(() => vi.useRealTimers());

const focus = (id: string) => act(() => document.getElementById(id)?.focus());
/**
 * Changes the visible area and reports it. The 20 ms give work put off to the next frame time to
 * run.
 */
const resize = (height: number, offsetTop = 0) =>
  act(() => {
    Object.assign(area, { height, offsetTop });
    area.dispatchEvent(new Event('resize'));
    vi.advanceTimersByTime(20);
  });

it('treats the keyboard as open between text fields, and as closed on other controls', () => {
  const { result } = renderHook(() => useMobileKeyboard(true));
  expect(result.current).toBe(false);
  focus('a');
  expect(result.current).toBe(true);
  focus('b');
  // Leaving a starts the 250 ms delay, and the focus arriving in b cancels it.
  act(() => vi.advanceTimersByTime(200));
  expect(root.dataset.tolvaKbd).toBe('true');
  focus('check');
  // The layout must not change until the finger has left the screen.
  expect(result.current).toBe(true);
  // Now the delay has passed with a checkbox focused, which needs no keyboard.
  act(() => vi.advanceTimersByTime(300));
  expect(result.current).toBe(false);
  expect(root.dataset.tolvaKbd).toBeUndefined();
  expect(root.style.length).toBe(0);
});

it('publishes the visible height above the keyboard, and keeps the feed at its end', () => {
  const feed = document.querySelector('.chat-feed');
  if (!feed) throw new Error('no feed');
  Object.defineProperties(feed, { scrollHeight: { value: 1000 }, clientHeight: { value: 400 } });
  // This leaves 1000 - 400 - 441 = 159 px below the view, which still counts as the end. The 440
  // further down leaves 160, so the feed stays where it is.
  feed.scrollTop = 441;
  renderHook(() => useMobileKeyboard(true));
  focus('a');
  expect(feed.scrollTop).toBe(1000);
  feed.scrollTop = 440;
  // The height is rounded to 500, and the negative offset is raised to 0.
  resize(500.4, -3);
  expect(root.style.getPropertyValue('--tolva-vvh')).toBe('500px');
  expect(root.style.getPropertyValue('--tolva-vv-top')).toBe('0px');
  expect(feed.scrollTop).toBe(440);
});

it('marks the space as scarce only while the keyboard is open', () => {
  renderHook(() => useMobileKeyboard(true));
  focus('a');
  expect(root.hasAttribute('data-room-is-scarce')).toBe(false);
  resize(330);
  expect(root.hasAttribute('data-room-is-scarce')).toBe(true);
  resize(800);
  expect(root.hasAttribute('data-room-is-scarce')).toBe(false);
});

it('knows that the keyboard has closed while the field keeps the focus', () => {
  renderHook(() => useMobileKeyboard(true));
  const isReduced = () => root.hasAttribute('data-height-is-reduced');
  // Window and visible area get the same height, so their difference is 0 and cannot reveal the
  // keyboard.
  const turn = (width: number, height: number) => {
    vi.stubGlobal('innerWidth', width);
    vi.stubGlobal('innerHeight', height);
    resize(height);
  };
  turn(400, 800);
  focus('a');
  expect(isReduced()).toBe(false);
  turn(400, 500);
  expect(isReduced()).toBe(true);
  // At this width no greater height has been seen yet, but 200 must still count as reduced, while
  // 400 must not.
  turn(800, 200);
  expect(isReduced()).toBe(true);
  turn(800, 400);
  expect(isReduced()).toBe(false);
  turn(400, 800);
  expect(isReduced()).toBe(false);
});

it('does nothing when keyboard handling is turned off', () => {
  const { result } = renderHook(() => useMobileKeyboard(false));
  focus('a');
  expect(result.current).toBe(false);
});
