import { type RefObject, useEffect, useState } from 'react';
import type { EyeSpec, EyeState } from '../model/types';
import { startBlinking } from './blink';
import { createEyeLife, type EyeLife } from './eyeLife';
import { followPointer, type Gaze } from './gaze';
import { easeSpin, eyeStateRates } from './spin';
import { useReducedMotion } from './useReducedMotion';
import { watchSight } from './watchSight';

export interface LivingEye {
  root: RefObject<HTMLElement | null>;
  surface: RefObject<HTMLCanvasElement | null>;
  eye: EyeSpec;
  state: EyeState;
  /** What the pupils follow the pointer with, if they do. */
  gaze: Gaze | null;
  /** Whether there are rings that turn. */
  canMove: boolean;
}

/** Draws on the surface from the first time that somebody looks at it. */
function openSurface(
  surface: HTMLCanvasElement,
  host: HTMLElement,
  eye: EyeSpec,
  life: EyeLife,
  isStill: boolean,
): () => void {
  let hasBegun = false;
  let hasEnded = false;
  let stop: (() => void) | undefined;
  const begin = () => {
    if (hasBegun || life.isPaused) return;
    hasBegun = true;
    import('../surface/renderEyeCanvas').then(
      ({ renderEyeCanvas }) => {
        if (!hasEnded) stop = renderEyeCanvas(surface, host, eye, life, isStill);
      },
      // Without the renderer the drawn eye stays.
      () => {},
    );
  };
  const stopWaking = life.onWake(begin);
  begin();
  return () => {
    hasEnded = true;
    stopWaking();
    stop?.();
  };
}

/** Lets an eye live while somebody sees it. */
export function useEyeLife({ root, surface, eye, state, gaze, canMove }: LivingEye): void {
  const isStill = useReducedMotion();
  const [life] = useState(() => createEyeLife(state));

  useEffect(() => {
    life.state = state;
    life.wake();
  }, [life, state]);

  useEffect(() => {
    const element = root.current;
    if (!element) return;
    return watchSight(element, (isSeen) => {
      life.isPaused = !isSeen;
      element.dataset.paused = String(!isSeen);
      if (isSeen) life.wake();
    });
  }, [life, root]);

  useEffect(() => {
    if (root.current && !isStill) return startBlinking(root.current, eye, life);
  }, [root, eye, life, isStill]);

  useEffect(() => {
    if (root.current && gaze && !isStill) return followPointer(root.current, gaze, life);
  }, [root, gaze, life, isStill]);

  useEffect(() => {
    // The rings of a small eye have one speed; asking for it would lay out the whole page.
    if (root.current && canMove && !isStill && eye.detail !== 'small') {
      return easeSpin(root.current, eyeStateRates[state]);
    }
  }, [root, eye, state, canMove, isStill]);

  useEffect(() => {
    if (!root.current || !surface.current || eye.detail !== 'full') return;
    return openSurface(surface.current, root.current, eye, life, isStill);
  }, [root, surface, eye, life, isStill]);
}
