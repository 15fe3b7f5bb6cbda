import { hashSeed, seededRandom } from '../model/random';
import type { EyeSpec } from '../model/types';
import type { EyeLife } from './eyeLife';

const closedFor = 210;

/** Blinks in the eye's own rhythm, as long as somebody sees it. */
export function startBlinking(root: HTMLElement, eye: EyeSpec, life: EyeLife): () => void {
  const random = seededRandom(hashSeed(`${eye.seed}:blink`));
  const { min, max } = eye.blink;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let opening: ReturnType<typeof setTimeout> | undefined;

  const open = () => {
    root.dataset.blink = 'false';
  };
  const wait = () => {
    if (waiting !== undefined || life.isPaused) return;
    waiting = setTimeout(blink, (min + random() * (max - min)) * 1000);
  };
  const blink = () => {
    waiting = undefined;
    if (!life.isPaused && life.state !== 'approval') {
      root.dataset.blink = 'true';
      opening = setTimeout(open, closedFor);
    }
    wait();
  };

  const stopWaking = life.onWake(wait);
  wait();
  return () => {
    stopWaking();
    clearTimeout(waiting);
    clearTimeout(opening);
    open();
  };
}
