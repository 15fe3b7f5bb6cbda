/*
 * Connects a React eye component to its animations: blinking, pupils, ring speed and the canvas.
 * They share one mutable object that holds the state and whether the eye is paused, so the loops
 * read changes without a new render. Effects write to it first and then wake the listeners. A
 * hidden eye gets no wake call for the pause, and the frame loops end by themselves when they see
 * it. With reduced motion there is no blinking, pointer tracking or spin easing, and the canvas
 * shows a static image.
 */
import { type RefObject, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { EyeSpec, EyeState } from '../model/types';
import { easeSpin, eyeStateRates } from './easeSpin';
import { createEyeAnimation, type EyeAnimation } from './eyeAnimationState';
import { followPointer } from './followPointer';
import { observeVisibility } from './observeVisibility';
import { startBlinking } from './startBlinking';

const query = '(prefers-reduced-motion: reduce)';

function subscribe(notify: () => void): () => void {
  const preference = window.matchMedia?.(query);
  preference?.addEventListener('change', notify);
  return () => preference?.removeEventListener('change', notify);
}

const isReduced = () => window.matchMedia?.(query).matches ?? false;

const useReducedMotion = () => useSyncExternalStore(subscribe, isReduced);

export interface EyeAnimationOptions {
  rootRef: RefObject<HTMLElement | null>;
  canvasRef: RefObject<HTMLCanvasElement | null>;
  eye: EyeSpec;
  state: EyeState;
  interactive: boolean;
}

/** Loads the canvas renderer when the eye is first visible. */
function startCanvas(
  canvas: HTMLCanvasElement,
  host: HTMLElement,
  eye: EyeSpec,
  animation: EyeAnimation,
  isStatic: boolean,
): () => void {
  let hasStarted = false;
  // The clean-up can run while the module still loads, and the renderer must not start after it.
  let hasEnded = false;
  let stop: (() => void) | undefined;
  const start = () => {
    if (hasStarted || animation.isPaused) return;
    hasStarted = true;
    import('../canvas/renderEyeCanvas').then(
      ({ renderEyeCanvas }) => {
        if (!hasEnded) stop = renderEyeCanvas(canvas, host, eye, animation, isStatic);
      },
      // The SVG eye stays if the renderer cannot be loaded.
      () => {},
    );
  };
  const unsubscribe = animation.onWake(start);
  // The eye may already be visible, and then no wake call has to follow.
  start();
  return () => {
    hasEnded = true;
    unsubscribe();
    stop?.();
  };
}

export function useEyeAnimation({
  rootRef,
  canvasRef,
  eye,
  state,
  interactive,
}: EyeAnimationOptions): void {
  const hasReducedMotion = useReducedMotion();
  // Created once per component. Later states arrive through the effect below.
  const [animation] = useState(() => createEyeAnimation(state));

  useEffect(() => {
    animation.state = state;
    animation.wake();
  }, [animation, state]);

  useEffect(() => {
    const element = rootRef.current;
    if (!element) return;
    return observeVisibility(element, (isVisible) => {
      // The flag must change before `wake`, because listeners such as `start` return while it is
      // set.
      animation.isPaused = !isVisible;
      element.dataset.paused = String(!isVisible);
      if (isVisible) animation.wake();
    });
  }, [animation, rootRef]);

  useEffect(() => {
    if (rootRef.current && !hasReducedMotion) return startBlinking(rootRef.current, eye, animation);
  }, [rootRef, eye, animation, hasReducedMotion]);

  useEffect(() => {
    if (rootRef.current && interactive && !hasReducedMotion)
      return followPointer(rootRef.current, eye, animation);
  }, [rootRef, eye, interactive, animation, hasReducedMotion]);

  // With the rates 1, 3 and 1, the first is skipped, but the last needs `easeSpin` to slow the
  // rings down again.
  const hasRateChanged = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another `eye` has other elements, whose speed must be set too
  useEffect(() => {
    const rate = eyeStateRates[state];
    // New rings already rotate at the normal speed, so nothing has to change. Reading the
    // animations would force a layout for each eye of a long list.
    if (!rootRef.current || hasReducedMotion || (rate === 1 && !hasRateChanged.current)) return;
    hasRateChanged.current = true;
    return easeSpin(rootRef.current, rate);
  }, [rootRef, eye, state, hasReducedMotion]);

  useEffect(() => {
    if (!rootRef.current || !canvasRef.current || eye.detail !== 'full') return;
    // A new motion preference stops the canvas and starts it again in the other mode.
    return startCanvas(canvasRef.current, rootRef.current, eye, animation, hasReducedMotion);
  }, [rootRef, canvasRef, eye, animation, hasReducedMotion]);
}
