/*
 * Runs a chain of timers that switches `data-blink` on the root, with pauses drawn from the eye's
 * seed.
 */
import { hashSeed, seededRandom } from '../model/random';
import type { EyeSpec } from '../model/types';
import type { EyeLife } from './eyeLife';

const closedFor = 210;

/** Blinks in the eye's own rhythm, but not while it waits for an answer or nobody sees it. */
export function startBlinking(root: HTMLElement, eye: EyeSpec, life: EyeLife): () => void {
  const random = seededRandom(hashSeed(`${eye.seed}:blink`));
  const { min, max } = eye.blink;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let opening: ReturnType<typeof setTimeout> | undefined;

  const open = () => {
    root.dataset.blink = 'false';
  };
  const wait = () => {
    waiting = setTimeout(
      () => {
        // Asked when the timer fires, so a blink that falls in a pause is dropped, not made up
        // later; the chain goes on regardless.
        if (!life.isPaused && life.state !== 'approval') {
          root.dataset.blink = 'true';
          opening = setTimeout(open, closedFor);
        }
        wait();
      },
      (min + random() * (max - min)) * 1000,
    );
  };

  wait();
  return () => {
    clearTimeout(waiting);
    clearTimeout(opening);
    // With its timer cleared, a blink under way would otherwise stay shut.
    open();
  };
}
