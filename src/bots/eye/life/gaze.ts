import type { Point } from '../model/geometry';
import type { EyeLife } from './eyeLife';
import { type FrameSource, pageFrames } from './frames';

/** How an eye can look around, in drawing units. */
export interface Gaze {
  center: Point;
  /** From the centre to the pupil of an eye that looks at nothing. */
  rest: Point;
  /** How far from the centre the pupil can go. */
  reach: number;
}

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** How far the pupil leaves its place to look at the pointer: the nearer, the less. */
export function gazeShift({ center, rest, reach }: Gaze, box: Box, pointer: Point): Point {
  const x = pointer.x - (box.left + (center.x / 200) * box.width);
  const y = pointer.y - (box.top + (center.y / 200) * box.height);
  const distance = Math.hypot(x, y) || 1;
  const share = Math.tanh(distance / (0.9 * box.width));
  return {
    x: share * ((x / distance) * reach - rest.x),
    y: share * ((y / distance) * reach - rest.y),
  };
}

const followShare = 0.09;
const settledPixels = 0.05;

/** Lets the pupils follow the pointer over the whole window. */
export function followPointer(
  root: HTMLElement,
  gaze: Gaze,
  life: EyeLife,
  frames: FrameSource = pageFrames,
): () => void {
  const shift = { x: 0, y: 0 };
  let pointer: Point | undefined;
  let frame: number | undefined;

  const step = () => {
    frame = undefined;
    const box = root.getBoundingClientRect();
    // Asked for each time: a small eye is drawn anew when it first moves.
    const pupils = root.querySelector<SVGGElement>('.lumi-pupil');
    if (!pupils || life.isPaused || box.width === 0) return;
    const isFollowing = pointer && life.state !== 'approval';
    const target = isFollowing && pointer ? gazeShift(gaze, box, pointer) : { x: 0, y: 0 };
    shift.x += (target.x - shift.x) * followShare;
    shift.y += (target.y - shift.y) * followShare;
    pupils.style.transform = `translate(${shift.x.toFixed(2)}px, ${shift.y.toFixed(2)}px)`;
    const left = Math.max(Math.abs(target.x - shift.x), Math.abs(target.y - shift.y));
    if (left * (box.width / 200) > settledPixels) start();
  };
  const start = () => {
    if (frame === undefined && !life.isPaused) frame = frames.request(step);
  };
  const look = (event: PointerEvent) => {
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
