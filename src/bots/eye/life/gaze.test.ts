// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { createEyeLife } from './eyeLife';
import { followPointer, gazeShift } from './gaze';
import { createTestFrames } from './testing';

const gaze = { center: { x: 100, y: 100 }, rest: { x: 10, y: 0 }, reach: 16 };
/**
 * The drawing is 200 units wide, so in this box its centre (100, 100) lies at pixel (50, 50).
 */
const box = { left: 0, top: 0, width: 100, height: 100 };

afterEach(() => document.body.replaceChildren());

it('looks at what is far with all its reach, and past nothing near', () => {
  const near = gazeShift(gaze, box, { x: 50, y: 50 });
  expect(Math.hypot(near.x, near.y)).toBeLessThan(0.2);
  const far = gazeShift(gaze, box, { x: 50, y: 9000 });
  expect(far.x).toBeCloseTo(-10);
  expect(far.y).toBeCloseTo(16);
});

it('follows the pointer until it has it, looks ahead for an approval, and rests unseen', () => {
  const root = document.createElement('span');
  root.innerHTML = '<svg><g class="lumi-pupil"></g></svg>';
  document.body.append(root);
  // jsdom does no layout: its own box would have a width of 0, at which a step gives up.
  vi.spyOn(root, 'getBoundingClientRect').mockReturnValue(box as DOMRect);
  const pupils = root.querySelector('g') as SVGGElement;
  const life = createEyeLife('idle');
  const frames = createTestFrames();
  const stop = followPointer(root, gaze, life, frames.source);
  // A plain `MouseEvent` stands in for the pointer event, with the `pointerType` that
  // `followPointer` checks on every move.
  const move = (x: number, y: number) =>
    window.dispatchEvent(
      Object.assign(new MouseEvent('pointermove', { clientX: x, clientY: y }), {
        pointerType: 'mouse',
      }),
    );

  // A new life is paused, so the move is remembered but asks for no frame.
  move(50, 9000);
  expect(frames.isWaiting()).toBe(false);

  // Changing the flag starts nothing by itself; `wake` does, and the remembered pointer then
  // counts without another move.
  life.isPaused = false;
  life.wake();
  frames.run(200, 16);
  expect(frames.isWaiting()).toBe(false);
  expect(pupils.style.transform).toMatch(/^translate\(-9\.9\dpx, 15\.\d+px\)$/);

  // The pointer has not moved, so only the state can change the target here.
  life.state = 'approval';
  life.wake();
  frames.run(200, 16);
  expect(pupils.style.transform).toMatch(/^translate\(-?0\.\d+px, 0\.\d+px\)$/);

  // Once stopped, a move must not ask for a frame.
  stop();
  move(0, 0);
  expect(frames.isWaiting()).toBe(false);
});
