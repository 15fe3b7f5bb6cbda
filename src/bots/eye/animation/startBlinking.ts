import { hashSeed, seededRandom } from '../model/random';
import type { EyeSpec } from '../model/types';
import type { EyeAnimation } from './eyeAnimationState';

const closedMs = 210;

/**
 * Makes the eye blink at random intervals that depend on the seed. The eye does not blink while
 * the bot waits for approval or the eye is not visible.
 */
export function startBlinking(
  root: HTMLElement,
  eye: EyeSpec,
  animation: EyeAnimation,
): () => void {
  const random = seededRandom(hashSeed(`${eye.seed}:blink`));
  const { min, max } = eye.blink;
  let blinkTimer: ReturnType<typeof setTimeout> | undefined;
  let openTimer: ReturnType<typeof setTimeout> | undefined;

  const open = () => {
    root.dataset.blink = 'false';
  };
  const scheduleBlink = () => {
    blinkTimer = setTimeout(
      () => {
        if (!animation.isPaused && animation.state !== 'approval') {
          root.dataset.blink = 'true';
          openTimer = setTimeout(open, closedMs);
        }
        scheduleBlink();
      },
      (min + random() * (max - min)) * 1000,
    );
  };

  scheduleBlink();
  return () => {
    clearTimeout(blinkTimer);
    clearTimeout(openTimer);
    open();
  };
}
