// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createEyeAnimation } from '../animation/eyeAnimationState';
import { createTestFrames } from '../animation/testFrames';
import { generateEye } from '../model/generateEye';
import { renderEyeCanvas } from './renderEyeCanvas';

/** Creates a canvas that counts how often it is redrawn. */
function setUp({ isStill = false, hasContext = true } = {}) {
  // Each drawing calls `clearRect` once, so its calls count the drawings.
  const clear = vi.fn();
  const gradient = { addColorStop: vi.fn() };
  // The renderer's `in` check looks at the keys of the target, so `createConicGradient` must be
  // listed there. Names that are not set return a function that does nothing.
  const paint = new Proxy<Record<string, unknown>>(
    {
      clearRect: clear,
      createConicGradient: () => gradient,
      createRadialGradient: () => gradient,
    },
    { get: (target, name) => target[String(name)] ?? (() => {}) },
  );
  // `webgl` gets no context, so the GPU counts as software. With the 8 processors below, the eye
  // starts at tier 3.
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(
    (kind: string) => (kind === '2d' && hasContext ? paint : null) as never,
  );
  const surface = document.createElement('canvas');
  // jsdom has no layout, so its own width would be 0.
  Object.defineProperty(surface, 'clientWidth', { value: 300 });
  vi.spyOn(navigator, 'hardwareConcurrency', 'get').mockReturnValue(8);
  const host = document.createElement('span');
  const animation = createEyeAnimation('idle');
  const frames = createTestFrames();
  const eye = generateEye('scout');
  const stop = renderEyeCanvas(surface, host, eye, animation, isStill, frames.source);
  return { clear, gradient, host, animation, frames, stop };
}

it('draws only while it is not paused, and cleans up when it is stopped', () => {
  const { clear, host, animation, frames, stop } = setUp();
  expect(host.dataset.renderer).toBe('canvas');
  // The renderer draws once at its start, even while paused.
  expect(clear).toHaveBeenCalledTimes(1);
  expect(frames.isWaiting()).toBe(false);

  animation.isPaused = false;
  animation.wake();
  frames.run(5, 16);
  // Tier 3 draws each frame, so five frames add five drawings. The first of them has no elapsed
  // time but is drawn too.
  expect(clear).toHaveBeenCalledTimes(6);

  animation.isPaused = true;
  // The frame requested before the pause still runs, but it neither draws nor requests another.
  frames.run(1, 16);
  expect(frames.isWaiting()).toBe(false);
  expect(clear).toHaveBeenCalledTimes(6);

  animation.isPaused = false;
  animation.wake();
  expect(frames.isWaiting()).toBe(true);
  stop?.();
  expect(frames.isWaiting()).toBe(false);
  expect(host.dataset.renderer).toBeUndefined();
});

it('lowers the quality when frames are slow', () => {
  const { host, animation, frames } = setUp();
  // Software rendering starts with a low quality.
  expect(host.dataset.quality).toBe('3');
  animation.isPaused = false;
  animation.wake();
  // The first frame counts as 0 milliseconds, so the average after 13 frames is about 35.9. That
  // lowers tier 3 by two, limited to 4.
  frames.run(13, 50);
  expect(host.dataset.quality).toBe('4');
});

it('uses only valid colours and positions in gradients', () => {
  const { gradient, animation, frames } = setUp();
  animation.isPaused = false;
  animation.wake();
  // The speeds move gradually between states, so 100 frames of 40 milliseconds also cover the
  // values in between.
  for (const state of ['working', 'approval', 'done'] as const) {
    animation.state = state;
    frames.run(100, 40);
  }
  for (const [at, color] of gradient.addColorStop.mock.calls) {
    // A real gradient throws for such positions, but the mock accepts them. The negated condition
    // also catches NaN.
    if (!(at >= 0 && at <= 1)) expect.fail(`A stop at ${at}`);
    if (!/^(#\w+|rgba\(\d+,\d+,\d+,[\d.]+\))$/.test(color)) expect.fail(`The colour ${color}`);
  }
});

it('draws a single frame with reduced motion', () => {
  const { clear, host, animation, frames } = setUp({ isStill: true });
  animation.isPaused = false;
  animation.wake();
  expect(frames.isWaiting()).toBe(false);
  expect(clear).toHaveBeenCalledTimes(1);
  expect(host.dataset.renderer).toBe('canvas');
});

it('keeps the SVG eye if there is no canvas context', () => {
  const { host, stop } = setUp({ hasContext: false });
  expect(stop).toBeUndefined();
  expect(host.dataset.renderer).toBeUndefined();
});
