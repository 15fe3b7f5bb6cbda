import type { EyeState } from '../model/types';
import { type FrameSource, pageFrames } from './frameSource';

/** The rotation speed of the rings in each state. */
export const eyeStateRates: Record<EyeState, number> = {
  idle: 1,
  working: 4.2,
  approval: 1,
  specialist: 1.2,
  done: 0.45,
};

const easingMs = 900;
const ease = (progress: number) =>
  progress < 0.5 ? 2 * progress ** 2 : 1 - (2 - 2 * progress) ** 2 / 2;

/** Changes the rotation speed of the rings smoothly. Returns a function that stops the change. */
export function easeSpin(root: Element, rate: number, frames: FrameSource = pageFrames) {
  const animations = [...root.querySelectorAll('.lumi-spin')].flatMap((layer) =>
    // Only CSS animations have an `animationName`. This skips the CSS transitions of the same
    // elements.
    (layer.getAnimations?.() ?? []).filter((animation) => 'animationName' in animation),
  );
  const startRate = animations[0]?.playbackRate;
  if (startRate === undefined || startRate === rate) return () => {};

  let startTime: number | undefined;
  const step = (time: number) => {
    startTime ??= time;
    const progress = Math.min(1, (time - startTime) / easingMs);
    for (const spin of animations)
      spin.playbackRate = startRate + (rate - startRate) * ease(progress);
    if (progress < 1) frame = frames.request(step);
  };
  let frame = frames.request(step);
  return () => frames.cancel(frame);
}
