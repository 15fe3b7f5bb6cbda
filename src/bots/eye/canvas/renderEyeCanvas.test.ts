// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createEyeAnimation } from '../animation/eyeAnimation';
import { createTestFrames } from '../animation/testFrames';
import { generateEye } from '../model/generateEye';
import { renderEyeCanvas } from './renderEyeCanvas';

/** Creates a canvas that counts how often it is redrawn. */
function setUp({ isStill = false, hasContext = true } = {}) {
  const clear = vi.fn();
  const gradient = { addColorStop: vi.fn() };
  const paint = new Proxy<Record<string, unknown>>(
    {
      clearRect: clear,
      createConicGradient: () => gradient,
      createRadialGradient: () => gradient,
    },
    { get: (target, name) => target[String(name)] ?? (() => {}) },
  );
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(
    (kind: string) => (kind === '2d' && hasContext ? paint : null) as never,
  );
  const surface = document.createElement('canvas');
  Object.defineProperty(surface, 'clientWidth', { value: 300 });
  vi.spyOn(navigator, 'hardwareConcurrency', 'get').mockReturnValue(8);
  const host = document.createElement('span');
  const life = createEyeAnimation('idle');
  const frames = createTestFrames();
  const eye = generateEye('scout');
  const stop = renderEyeCanvas(surface, host, eye, life, isStill, frames.source);
  return { clear, gradient, host, life, frames, stop };
}

it('draws only while it is not paused, and cleans up when it is stopped', () => {
  const { clear, host, life, frames, stop } = setUp();
  expect(host.dataset.renderer).toBe('canvas');
  expect(clear).toHaveBeenCalledTimes(1);
  expect(frames.isWaiting()).toBe(false);

  life.isPaused = false;
  life.wake();
  frames.run(5, 16);
  expect(clear).toHaveBeenCalledTimes(6);

  life.isPaused = true;
  frames.run(1, 16);
  expect(frames.isWaiting()).toBe(false);
  expect(clear).toHaveBeenCalledTimes(6);

  life.isPaused = false;
  life.wake();
  expect(frames.isWaiting()).toBe(true);
  stop?.();
  expect(frames.isWaiting()).toBe(false);
  expect(host.dataset.renderer).toBeUndefined();
});

it('lowers the quality when frames are slow', () => {
  const { host, life, frames } = setUp();
  // Software rendering starts with a low quality.
  expect(host.dataset.quality).toBe('3');
  life.isPaused = false;
  life.wake();
  frames.run(13, 50);
  expect(host.dataset.quality).toBe('4');
});

it('uses only valid colours and positions in gradients', () => {
  const { gradient, life, frames } = setUp();
  life.isPaused = false;
  life.wake();
  for (const state of ['working', 'approval', 'done'] as const) {
    life.state = state;
    frames.run(100, 40);
  }
  for (const [at, color] of gradient.addColorStop.mock.calls) {
    if (!(at >= 0 && at <= 1)) expect.fail(`A stop at ${at}`);
    if (!/^(#\w+|rgba\(\d+,\d+,\d+,[\d.]+\))$/.test(color)) expect.fail(`The colour ${color}`);
  }
});

it('draws a single frame with reduced motion', () => {
  const { clear, host, life, frames } = setUp({ isStill: true });
  life.isPaused = false;
  life.wake();
  expect(frames.isWaiting()).toBe(false);
  expect(clear).toHaveBeenCalledTimes(1);
  expect(host.dataset.renderer).toBe('canvas');
});

it('keeps the SVG eye if there is no canvas context', () => {
  const { host, stop } = setUp({ hasContext: false });
  expect(stop).toBeUndefined();
  expect(host.dataset.renderer).toBeUndefined();
});
