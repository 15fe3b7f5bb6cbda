import { type RefObject, useEffect, useRef, useState } from 'react';
import type { EyeSpec, EyeState } from '../model/types';
import { startBlinking } from './blink';
import { createEyeLife, type EyeLife } from './eyeLife';
import { followPointer } from './gaze';
import { easeSpin, eyeStateRates } from './spin';
import { useReducedMotion } from './useReducedMotion';
import { watchSight } from './watchSight';

export interface LivingEye {
  root: RefObject<HTMLElement | null>;
  surface: RefObject<HTMLCanvasElement | null>;
  eye: EyeSpec;
  state: EyeState;
  /** The pupils follow the pointer. */
  interactive: boolean;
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
export function useEyeLife({ root, surface, eye, state, interactive }: LivingEye): void {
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
    if (root.current && interactive && !isStill) return followPointer(root.current, eye, life);
  }, [root, eye, interactive, life, isStill]);

  const hasTurned = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rings of another eye are other ones
  useEffect(() => {
    const rate = eyeStateRates[state];
    // New rings turn at the rate of 1; asking each of a long list for it would lay out the page.
    if (!root.current || isStill || (rate === 1 && !hasTurned.current)) return;
    hasTurned.current = true;
    return easeSpin(root.current, rate);
  }, [root, eye, state, isStill]);

  useEffect(() => {
    if (!root.current || !surface.current || eye.detail !== 'full') return;
    return openSurface(surface.current, root.current, eye, life, isStill);
  }, [root, surface, eye, life, isStill]);
}
