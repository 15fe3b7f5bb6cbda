/*
 * Moves the pupils of an eye smoothly towards the last known pointer position. Pointer events and
 * wake calls request a frame, and each frame covers part of the remaining way and requests the
 * next one until the pupils settle. At most one frame is pending, and the returned function
 * cancels it.
 */
import type { Point } from '../model/geometry';
import type { EyeSpec } from '../model/types';
import type { EyeAnimation } from './eyeAnimationState';
import { type FrameSource, pageFrames } from './frameSource';

interface EyeBox {
  left: number;
  top: number;
  width: number;
  height: number;
}

/**
 * Returns how many pixels the pupils move towards the pointer. They move less if the pointer is
 * near.
 */
export function getPupilOffset(
  { center, voidR }: Pick<EyeSpec, 'center' | 'voidR'>,
  box: EyeBox,
  pointer: Point,
): Point {
  const x = pointer.x - (box.left + (center.x / 200) * box.width);
  const y = pointer.y - (box.top + (center.y / 200) * box.height);
  // A pointer exactly on the centre gives 0, and 1 avoids dividing 0 by 0.
  const distance = Math.hypot(x, y) || 1;
  const maxOffset = (voidR * 0.45 * box.width) / 200;
  // The offset approaches the maximum but cannot exceed it. With a box 200 wide and `voidR` 20 the
  // maximum is 9 pixels, and a pointer 180 pixels away gives tanh(1) * 9, about 6.9.
  const length = Math.tanh(distance / (0.9 * box.width)) * maxOffset;
  return { x: (x / distance) * length, y: (y / distance) * length };
}

const easingPerFrame = 0.09;
const settledDistance = 0.05;

export function followPointer(
  root: HTMLElement,
  eye: Pick<EyeSpec, 'center' | 'voidR'>,
  animation: EyeAnimation,
  frames: FrameSource = pageFrames,
): () => void {
  const pupils = root.querySelector<HTMLElement>('.lumi-pupil');
  const offset = { x: 0, y: 0 };
  let pointer: Point | undefined;
  let frame: number | undefined;

  const step = () => {
    // Must be cleared first, or `start` below would take this frame for a pending one.
    frame = undefined;
    const box = root.getBoundingClientRect();
    if (!pupils || animation.isPaused || box.width === 0) return;
    const target =
      pointer && animation.state !== 'approval'
        ? getPupilOffset(eye, box, pointer)
        : { x: 0, y: 0 };
    offset.x += (target.x - offset.x) * easingPerFrame;
    offset.y += (target.y - offset.y) * easingPerFrame;
    pupils.style.transform = `translate(${offset.x.toFixed(2)}px, ${offset.y.toFixed(2)}px)`;
    const remaining = Math.max(Math.abs(target.x - offset.x), Math.abs(target.y - offset.y));
    if (remaining > settledDistance) start();
  };
  const start = () => {
    if (frame === undefined && !animation.isPaused) frame = frames.request(step);
  };
  const onPointer = (event: PointerEvent) => {
    // Touch and pen count only when they press, not while they drag.
    if (event.type === 'pointermove' && event.pointerType !== 'mouse') return;
    pointer = { x: event.clientX, y: event.clientY };
    start();
  };

  window.addEventListener('pointermove', onPointer, { passive: true });
  window.addEventListener('pointerdown', onPointer, { passive: true });
  const unsubscribe = animation.onWake(start);
  return () => {
    window.removeEventListener('pointermove', onPointer);
    window.removeEventListener('pointerdown', onPointer);
    unsubscribe();
    if (frame !== undefined) frames.cancel(frame);
  };
}
