/*
 * Draws the eye on a canvas and keeps it moving while it is not paused. `resize` sets the pixel
 * size for the current quality tier and draws at once. `step` measures the time since the previous
 * frame, draws, and adds that time to the tier statistics, which can cause another resize. Both
 * use `draw`, which advances the shared motion only when time has passed and then paints from back
 * to front: halo, stars, rings, void and stars again. A pause ends the frame loop, and a wake call
 * starts it again.
 */
import { parseHexColor } from '../../../shell/theme/parseHexColor';
import type { EyeAnimation } from '../animation/eyeAnimationState';
import { type FrameSource, pageFrames } from '../animation/frameSource';
import type { EyeSpec } from '../model/types';
import { isSoftwareWebGl } from './isSoftwareWebGl';
import { formatRgba } from './metal';
import { advanceMotion, createMotion, type Motion } from './motion';
import { chooseInitialTier, type FrameStats, getTier, updateFrameStats } from './qualityTiers';
import { createRingRenderer } from './ringRenderer';
import { createStarRenderer } from './starRenderer';

const narrowWidth = 360;

function fillDisc(
  context: CanvasRenderingContext2D,
  { x, y }: EyeSpec['center'],
  inner: number,
  radius: number,
  stops: [number, string][],
) {
  const gradient = context.createRadialGradient(x, y, inner, x, y, radius);
  for (const [offset, color] of stops) gradient.addColorStop(offset, color);
  context.fillStyle = gradient;
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
}

function drawHalo(context: CanvasRenderingContext2D, eye: EyeSpec, motion: Motion) {
  const color = parseHexColor(eye.palette.glow);
  // The sine makes the halo pulse between 84% and 100% of its strength.
  const strength = eye.glow * (1 + motion.glow) * (0.92 + 0.08 * Math.sin(1.1 * motion.time));
  const size = (eye.voidR * 3.3 * eye.glowSize * (1 + 0.25 * motion.glow)) / 96;
  // The limit keeps this stop before the transparent one at 1. With `glowSize` 1 and no extra
  // glow, a `voidR` of 30 gives 1.03, which becomes 0.95.
  const edge = Math.min(0.95, size);
  fillDisc(context, eye.center, 0.6 * eye.voidR, 96, [
    [0, formatRgba(color, 0.95 * strength)],
    [0.25 * edge, formatRgba(color, 0.5 * strength)],
    [0.6 * edge, formatRgba(color, 0.15 * strength)],
    [edge, formatRgba(color, 0.06 * strength)],
    [1, formatRgba(color, 0)],
  ]);
}

function drawVoid(context: CanvasRenderingContext2D, eye: EyeSpec, motion: Motion) {
  const radius = 1.05 * eye.voidR * (1 - 0.25 * motion.blink);
  fillDisc(context, eye.center, 0, radius, [
    [0, '#000'],
    [0.78, '#010102'],
    [1, 'rgba(0,0,0,0)'],
  ]);
}

/**
 * Draws a large eye on a canvas, with moving rings and stars. Returns a function that stops it,
 * or undefined if the browser lacks a required canvas feature.
 */
export function renderEyeCanvas(
  canvas: HTMLCanvasElement,
  host: HTMLElement,
  eye: EyeSpec,
  animation: EyeAnimation,
  isStatic: boolean,
  frames: FrameSource = pageFrames,
): (() => void) | undefined {
  const context = canvas.getContext('2d');
  if (!context || !('createConicGradient' in context)) return;

  const stars = createStarRenderer(eye);
  const rings = createRingRenderer(eye);
  const motion = createMotion(eye, animation.state);
  let pace: FrameStats = {
    tier: chooseInitialTier({
      hasSoftwareGpu: isSoftwareWebGl(),
      hasCoarsePointer: window.matchMedia?.('(pointer: coarse)').matches ?? false,
      processors: navigator.hardwareConcurrency || 8,
    }),
    frames: 0,
    average: 0,
  };
  let canvasSize = 1;

  const draw = (seconds: number) => {
    const tier = getTier(pace.tier);
    const starCount = Math.round(stars.count * tier.starShare);
    const scale = canvasSize / 200;
    // `resize` passes 0 to repaint without moving anything.
    if (seconds > 0) {
      advanceMotion(motion, eye, animation.state, host.dataset.blink === 'true', seconds);
      rings.advance(motion, seconds);
      stars.advance(starCount, motion, seconds);
    }
    context.clearRect(0, 0, canvasSize, canvasSize);
    context.save();
    // The halo and the void use units of a square 200 wide, while the stars and rings receive
    // `scale` instead.
    context.scale(scale, scale);
    drawHalo(context, eye, motion);
    context.restore();
    stars.draw(context, starCount, motion, scale, false);
    rings.draw(context, motion, tier, scale);
    context.save();
    context.scale(scale, scale);
    drawVoid(context, eye, motion);
    context.restore();
    stars.draw(context, starCount, motion, scale, true);
  };
  const resize = () => {
    const width = canvas.clientWidth;
    if (width < narrowWidth && pace.tier === 0) pace = { ...pace, tier: 1 };
    const ratio = Math.min(window.devicePixelRatio || 1, getTier(pace.tier).maxRatio);
    // A width of 300 changes tier 0 to tier 1, so a device ratio of 2 is limited to 1.25 and gives
    // 375 pixels. A canvas without a width still gets 1 pixel.
    canvasSize = Math.max(1, Math.round(width * ratio));
    // Setting the size clears the canvas, so `draw` must follow.
    canvas.width = canvasSize;
    canvas.height = canvasSize;
    if (!isStatic) host.dataset.quality = String(pace.tier);
    draw(0);
  };

  resize();
  host.dataset.renderer = 'canvas';
  const resizeObserver =
    typeof ResizeObserver === 'undefined' ? undefined : new ResizeObserver(resize);
  resizeObserver?.observe(canvas);
  const cleanUp = () => {
    resizeObserver?.disconnect();
    delete host.dataset.renderer;
  };
  // A static eye still repaints when it is resized, but has no frame loop.
  if (isStatic) return cleanUp;

  let frame: number | undefined;
  let lastTime: number | undefined;
  let frameNumber = 0;
  let pendingSeconds = 0;
  const step = (time: number) => {
    frame = undefined;
    if (animation.isPaused) return;
    // A long gap counts as 50 milliseconds, so the rings do not jump.
    const seconds = lastTime === undefined ? 0 : Math.min(0.05, (time - lastTime) / 1000);
    lastTime = time;
    // Skipped frames add up. At an interval of 2, two frames of 16 milliseconds are drawn as one
    // step of 32.
    pendingSeconds += seconds;
    frameNumber += 1;
    if (frameNumber % getTier(pace.tier).frameInterval === 0) {
      draw(Math.min(0.1, pendingSeconds));
      pendingSeconds = 0;
    }
    const { tier } = pace;
    pace = updateFrameStats(pace, seconds * 1000);
    if (pace.tier !== tier) resize();
    frame = frames.request(step);
  };
  const start = () => {
    // Wake calls can come while the loop runs, and a second loop must not start.
    if (frame !== undefined || animation.isPaused) return;
    // The time spent paused must not count as a frame.
    lastTime = undefined;
    frame = frames.request(step);
  };
  const unsubscribe = animation.onWake(start);
  start();
  return () => {
    unsubscribe();
    if (frame !== undefined) frames.cancel(frame);
    cleanUp();
  };
}
