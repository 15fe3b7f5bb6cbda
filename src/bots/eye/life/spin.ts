import type { EyeState } from '../model/types';
import { type FrameSource, pageFrames } from './frames';

/** How fast the rings turn. */
export const eyeStateRates: Record<EyeState, number> = {
  idle: 1,
  working: 4.2,
  approval: 1,
  specialist: 1.2,
  done: 0.45,
};

const easingTime = 900;
const ease = (p: number) => (p < 0.5 ? 2 * p ** 2 : 1 - (2 - 2 * p) ** 2 / 2);

/** Brings the rings from the speed they have to another one. Returns the way to stop. */
export function easeSpin(root: Element, rate: number, frames: FrameSource = pageFrames) {
  const spins = [...root.querySelectorAll('.lumi-spin')].flatMap((layer) =>
    // Without the transitions that run on the same layers.
    (layer.getAnimations?.() ?? []).filter((animation) => 'animationName' in animation),
  );
  const first = spins[0]?.playbackRate;
  if (first === undefined || first === rate) return () => {};

  let begin: number | undefined;
  const step = (time: number) => {
    begin ??= time;
    const share = Math.min(1, (time - begin) / easingTime);
    for (const spin of spins) spin.playbackRate = first + (rate - first) * ease(share);
    if (share < 1) frame = frames.request(step);
  };
  let frame = frames.request(step);
  return () => frames.cancel(frame);
}
