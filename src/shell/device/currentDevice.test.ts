// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';

const resize = (width: number, height: number) => {
  // jsdom computes no layout, so the size is set by hand. `configurable` allows the second call to
  // define it again.
  Object.defineProperty(document.documentElement, 'clientWidth', {
    value: width,
    configurable: true,
  });
  Object.defineProperty(window, 'innerHeight', { value: height, configurable: true });
};

it('keeps the device profile on irrelevant resizes, and notifies about a layout change', async () => {
  const frames: FrameRequestCallback[] = [];
  // Frames are collected and run by hand. push returns the new length, here 1, which serves as a
  // frame id that is not zero, so the second resize finds a frame pending.
  vi.stubGlobal('requestAnimationFrame', (frame: FrameRequestCallback) => frames.push(frame));
  const isTouch = (query: string) => query === '(pointer: coarse)';
  vi.stubGlobal('matchMedia', (query: string) => ({
    matches: isTouch(query),
    addEventListener() {},
  }));
  resize(390, 844);
  const device = await import('./currentDevice');
  const first = device.applyDeviceProfile();
  const notify = vi.fn();
  device.subscribeDeviceProfile(notify);
  const root = document.documentElement.dataset;
  expect(root).toMatchObject({ surface: 'mobile', surfaceKind: 'mobile-web' });

  // Only the height changes, as when a keyboard opens. It is not part of the cache key, so the
  // same profile object must come back.
  resize(390, 500);
  window.dispatchEvent(new Event('resize'));
  window.dispatchEvent(new Event('resize'));
  expect(frames).toHaveLength(1);
  frames[0]?.(0);
  expect(device.currentDeviceProfile()).toBe(first);
  expect(notify).not.toHaveBeenCalled();

  // A choice by the user takes effect at once, without waiting for a frame.
  device.setSurfaceOverride('desktop');
  expect(notify).toHaveBeenCalledOnce();
  expect(root).toMatchObject({ surface: 'desktop', surfaceReturn: 'true' });
  expect(sessionStorage.getItem('tolva.surfaceOverride.v1')).toBe('desktop');

  device.setSurfaceOverride('auto');
  expect(sessionStorage.getItem('tolva.surfaceOverride.v1')).toBeNull();
  expect(root.surfaceReturn).toBeUndefined();
  // Equal but not identical: the cache holds just the latest profile, so returning to "auto"
  // builds a new object.
  expect(device.currentDeviceProfile()).toEqual(first);
});
