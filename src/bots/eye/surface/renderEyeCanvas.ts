/*
 * Animates an eye on a 2D canvas. Each frame goes through `step`, which measures the time, and
 * `draw`, which advances the shared motion and then paints from back to front: halo, stars, rings,
 * dark centre, stars again. The pace records how long frames take; when it moves to a cheaper
 * tier, `layOut` resizes the canvas and repaints. The loop ends while the eye's life is paused and
 * is started again by its wake callback.
 */
import { parseHexColor } from '../../../shell/theme/parseHexColor';
import type { EyeLife } from '../life/eyeLife';
import { type FrameSource, pageFrames } from '../life/frames';
import type { EyeSpec } from '../model/types';
import { writeColor } from './metal';
import { advanceMotion, type Motion, startMotion } from './motion';
import { createRings } from './rings';
import { isSoftwareWebGl } from './softwareGpu';
import { createStars } from './stars';
import { countFrame, firstTier, type Pace, tierAt } from './tiers';

/**
 * The width in CSS pixels below which an eye does not use the richest tier.
 */
const narrow = 360;

function fillDisc(
  context: CanvasRenderingContext2D,
  { x, y }: EyeSpec['center'],
  inner: number,
  radius: number,
  stops: [number, string][],
) {
  const gradient = context.createRadialGradient(x, y, inner, x, y, radius);
  for (const [at, color] of stops) gradient.addColorStop(at, color);
  context.fillStyle = gradient;
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
}

function drawHalo(context: CanvasRenderingContext2D, eye: EyeSpec, motion: Motion) {
  const color = parseHexColor(eye.palette.glow);
  // The sine makes the halo breathe between 0.84 and 1 of its strength.
  const strength = eye.glow * (1 + motion.glow) * (0.92 + 0.08 * Math.sin(1.1 * motion.time));
  // The halo's reach as a share of the disc's radius of 96. With a `voidR` of 20, a `glowSize` of
  // 1 and no extra glow it is 66 / 96, about 0.69.
  const size = (eye.voidR * 3.3 * eye.glowSize * (1 + 0.25 * motion.glow)) / 96;
  // The cap keeps this stop before the transparent one at 1, so the halo still fades out inside
  // the disc.
  const edge = Math.min(0.95, size);
  fillDisc(context, eye.center, 0.6 * eye.voidR, 96, [
    [0, writeColor(color, 0.95 * strength)],
    [0.25 * edge, writeColor(color, 0.5 * strength)],
    [0.6 * edge, writeColor(color, 0.15 * strength)],
    [edge, writeColor(color, 0.06 * strength)],
    [1, writeColor(color, 0)],
  ]);
}

function drawVoid(context: CanvasRenderingContext2D, eye: EyeSpec, motion: Motion) {
  // The centre shrinks by a quarter as the eye closes: a `voidR` of 20 gives a radius of 21 when
  // open and 15.75 when closed.
  const radius = 1.05 * eye.voidR * (1 - 0.25 * motion.blink);
  fillDisc(context, eye.center, 0, radius, [
    [0, '#000'],
    [0.78, '#010102'],
    [1, 'rgba(0,0,0,0)'],
  ]);
}

/**
 * Draws a near eye: rings flow into the tunnel and stars drift through it. Returns the way to stop,
 * or nothing where the browser cannot draw it.
 */
export function renderEyeCanvas(
  surface: HTMLCanvasElement,
  host: HTMLElement,
  eye: EyeSpec,
  life: EyeLife,
  isStill: boolean,
  frames: FrameSource = pageFrames,
): (() => void) | undefined {
  const context = surface.getContext('2d');
  // The rings are painted with conic gradients. Leaving here, before the host is touched, means
  // that it is never marked as drawn by canvas.
  if (!context || !('createConicGradient' in context)) return;

  const stars = createStars(eye);
  const rings = createRings(eye);
  const motion = startMotion(eye, life.state);
  let pace: Pace = {
    tier: firstTier({
      hasSoftwareGpu: isSoftwareWebGl(),
      hasCoarsePointer: window.matchMedia?.('(pointer: coarse)').matches ?? false,
      processors: navigator.hardwareConcurrency || 8,
    }),
    frames: 0,
    average: 0,
  };
  let side = 1;

  const draw = (seconds: number) => {
    const tier = tierAt(pace.tier);
    const starCount = Math.round(stars.count * tier.starShare);
    // The eye is laid out in a square of 200 units, so a canvas of 450 pixels has a scale of 2.25.
    const scale = side / 200;
    // With zero seconds the current state is painted again without moving, which `layOut` relies
    // on.
    if (seconds > 0) {
      advanceMotion(motion, eye, life.state, host.dataset.blink === 'true', seconds);
      rings.advance(motion, seconds);
      stars.advance(starCount, motion, seconds);
    }
    context.clearRect(0, 0, side, side);
    context.save();
    // The halo and the centre are drawn in units on a scaled context. The stars and rings receive
    // the scale instead, so the context is restored before them.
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
  const layOut = () => {
    const width = surface.clientWidth;
    if (width < narrow && pace.tier === 0) pace = { ...pace, tier: 1 };
    // The tier caps the resolution: at tier 1, a width of 300 on a screen with ratio 2 gives 300 *
    // 1.25 = 375 pixels.
    const ratio = Math.min(window.devicePixelRatio || 1, tierAt(pace.tier).maxRatio);
    side = Math.max(1, Math.round(width * ratio));
    // Setting the size clears a canvas, so a repaint has to follow at once.
    surface.width = side;
    surface.height = side;
    if (!isStill) host.dataset.quality = String(pace.tier);
    draw(0);
  };

  layOut();
  host.dataset.renderer = 'canvas';
  const sizes = typeof ResizeObserver === 'undefined' ? undefined : new ResizeObserver(layOut);
  sizes?.observe(surface);
  const end = () => {
    sizes?.disconnect();
    delete host.dataset.renderer;
  };
  if (isStill) return end;

  let frame: number | undefined;
  let lastTime: number | undefined;
  let frameNumber = 0;
  let waiting = 0;
  const step = (time: number) => {
    // Cleared first, because `start` takes a set `frame` as a sign that the loop is running.
    frame = undefined;
    if (life.isPaused) return;
    // The cap of 50 ms keeps the eye from leaping after a long gap. The first frame after a start
    // has nothing to measure from and counts as 0.
    const seconds = lastTime === undefined ? 0 : Math.min(0.05, (time - lastTime) / 1000);
    lastTime = time;
    // Time from skipped frames is collected, so the speed stays the same: at tier 4, two frames of
    // 16 ms become one drawing that advances by 32 ms.
    waiting += seconds;
    frameNumber += 1;
    if (frameNumber % tierAt(pace.tier).every === 0) {
      draw(Math.min(0.1, waiting));
      waiting = 0;
    }
    const { tier } = pace;
    pace = countFrame(pace, seconds * 1000);
    // Another tier has another resolution cap, so the canvas needs a new size.
    if (pace.tier !== tier) layOut();
    frame = frames.request(step);
  };
  const start = () => {
    // A wake call while a frame is pending must not start a second loop.
    if (frame !== undefined || life.isPaused) return;
    // Forgets the time before the pause, so that it is not counted as a frame.
    lastTime = undefined;
    frame = frames.request(step);
  };
  const stopWaking = life.onWake(start);
  start();
  return () => {
    stopWaking();
    if (frame !== undefined) frames.cancel(frame);
    end();
  };
}
