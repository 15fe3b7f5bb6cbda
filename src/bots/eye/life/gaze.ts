/*
 * Turns the pointer's place into a small shift of the pupils and eases them towards it. Events and
 * wakes only record or request; `step` does the work, one frame at a time, and asks for the next
 * until the pupils have settled. A still pointer therefore costs no frames, and whoever changes
 * `life` has to call `wake` to get things moving again.
 */
import type { Point } from '../model/geometry';
import type { EyeSpec } from '../model/types';
import type { EyeLife } from './eyeLife';
import { type FrameSource, pageFrames } from './frames';

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** How many pixels the pupils leave their place to look at the pointer: the nearer, the less. */
export function gazeShift(
  { center, voidR }: Pick<EyeSpec, 'center' | 'voidR'>,
  box: Box,
  pointer: Point,
): Point {
  const x = pointer.x - (box.left + (center.x / 200) * box.width);
  const y = pointer.y - (box.top + (center.y / 200) * box.height);
  // At the very centre the distance is 0, and the 1 avoids dividing zero by zero.
  const distance = Math.hypot(x, y) || 1;
  const reach = (voidR * 0.45 * box.width) / 200;
  // Grows with distance but never past `reach`: with a 100 pixel box and a `voidR` of 20 the reach
  // is 4.5 pixels, and a pointer 90 pixels away gives about 3.4.
  const shift = Math.tanh(distance / (0.9 * box.width)) * reach;
  return { x: (x / distance) * shift, y: (y / distance) * shift };
}

/**
 * The part of the remaining way covered in each frame; after 8 frames about 47% is left.
 */
const followShare = 0.09;
const settledPixels = 0.05;

/** Lets the pupils follow the pointer over the whole window. */
export function followPointer(
  root: HTMLElement,
  eye: Pick<EyeSpec, 'center' | 'voidR'>,
  life: EyeLife,
  frames: FrameSource = pageFrames,
): () => void {
  const pupils = root.querySelector<HTMLElement>('.lumi-pupil');
  const shift = { x: 0, y: 0 };
  let pointer: Point | undefined;
  let frame: number | undefined;

  const step = () => {
    // Cleared first, or `start` below would think a frame is still pending and the movement would
    // end.
    frame = undefined;
    const box = root.getBoundingClientRect();
    if (!pupils || life.isPaused || box.width === 0) return;
    const target =
      pointer && life.state !== 'approval' ? gazeShift(eye, box, pointer) : { x: 0, y: 0 };
    shift.x += (target.x - shift.x) * followShare;
    shift.y += (target.y - shift.y) * followShare;
    pupils.style.transform = `translate(${shift.x.toFixed(2)}px, ${shift.y.toFixed(2)}px)`;
    const left = Math.max(Math.abs(target.x - shift.x), Math.abs(target.y - shift.y));
    if (left > settledPixels) start();
  };
  const start = () => {
    if (frame === undefined && !life.isPaused) frame = frames.request(step);
  };
  const look = (event: PointerEvent) => {
    // Touch and pen count only when they press, not while they drag.
    if (event.type === 'pointermove' && event.pointerType !== 'mouse') return;
    pointer = { x: event.clientX, y: event.clientY };
    start();
  };

  window.addEventListener('pointermove', look, { passive: true });
  window.addEventListener('pointerdown', look, { passive: true });
  const stopWaking = life.onWake(start);
  return () => {
    window.removeEventListener('pointermove', look);
    window.removeEventListener('pointerdown', look);
    stopWaking();
    if (frame !== undefined) frames.cancel(frame);
  };
}
