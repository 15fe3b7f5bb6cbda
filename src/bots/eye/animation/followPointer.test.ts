// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { createEyeAnimation } from './eyeAnimationState';
import { followPointer, getPupilOffset } from './followPointer';
import { createTestFrames } from './testFrames';

const eye = { center: { x: 100, y: 100 }, voidR: 20 };
/**
 * The box is 200 px wide like the 200-unit drawing, so the eye's centre at 100, 100 lies in its
 * middle.
 */
const box = { left: 0, top: 0, width: 200, height: 200 };

afterEach(() => document.body.replaceChildren());

it('moves the pupils towards the pointer, up to a maximum distance', () => {
  expect(getPupilOffset(eye, box, { x: 100, y: 100 })).toEqual({ x: 0, y: 0 });
  // An offset of 18 px gives 9 * tanh(0.1), about 0.9 px. Far away, tanh approaches 1, so the
  // pupils stop at about 9 px.
  const near = getPupilOffset(eye, box, { x: 118, y: 100 });
  expect(near.x).toBeCloseTo(9 * Math.tanh(0.1));
  const far = getPupilOffset(eye, box, { x: 100, y: 9000 });
  expect(far.x).toBeCloseTo(0);
  expect(far.y).toBeCloseTo(9);
});

it('follows the pointer, looks straight ahead for an approval, and stops when removed', () => {
  const root = document.createElement('span');
  root.innerHTML = '<span class="lumi-pupil"></span>';
  document.body.append(root);
  vi.spyOn(root, 'getBoundingClientRect').mockReturnValue(box as DOMRect);
  const pupils = root.querySelector('span') as HTMLElement;
  const animation = createEyeAnimation('idle');
  const frames = createTestFrames();
  const stop = followPointer(root, eye, animation, frames.source);
  // Adds `pointerType` to a mouse event, so that the listener gets the fields of a mouse pointer.
  const move = (x: number, y: number) =>
    window.dispatchEvent(
      Object.assign(new MouseEvent('pointermove', { clientX: x, clientY: y }), {
        pointerType: 'mouse',
      }),
    );

  move(100, 9000);
  // A new animation starts paused, so the move must not request a frame.
  expect(frames.isWaiting()).toBe(false);

  animation.isPaused = false;
  animation.wake();
  frames.run(200, 16);
  // The loop has ended by itself once the pupils are close to their target.
  expect(frames.isWaiting()).toBe(false);
  expect(pupils.style.transform).toMatch(/^translate\(0\.00px, 8\.9\dpx\)$/);

  animation.state = 'approval';
  // The pointer is still far below, but the state now sends the pupils back to the centre. The
  // loop has stopped, so it needs `wake` to notice the change.
  animation.wake();
  frames.run(200, 16);
  expect(pupils.style.transform).toMatch(/^translate\(0\.00px, 0\.0\dpx\)$/);

  stop();
  move(0, 0);
  expect(frames.isWaiting()).toBe(false);
});
