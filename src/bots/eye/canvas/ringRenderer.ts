/*
 * Draws the metal rings of the tunnel. Between frames a ring keeps its own rotation, which
 * `advance` changes, while its depth follows from the motion's `phase` in each `draw`. The deepest
 * ring is drawn first, so nearer rings cover it. A ring is stroked as a full outline in several
 * layers, and the gap of an open ring comes from transparent gradient stops.
 */
import { type Color, parseHexColor } from '../../../shell/theme/parseHexColor';
import { lerp, type Point, spiralPoint, superellipsePoints } from '../model/geometry';
import type { EyeSpec } from '../model/types';
import { createMetalRamp, formatRgba, mixColors } from './metal';
import type { Motion } from './motion';
import type { QualityTier } from './qualityTiers';

const radians = Math.PI / 180;
const fullTurn = 2 * Math.PI;
const black: Color = [6, 6, 7];

/**
 * The remainder of a negative number is not positive in JavaScript, but `modulo(-10, 360)` returns
 * 350.
 */
const modulo = (value: number, size: number) => ((value % size) + size) % size;

/** Returns the opacity of an open ring at an angle. It fades out towards both ends. */
function getOpacityAt(angle: number, start: number, span: number): number {
  if (span >= 360) return 1;
  const distance = modulo(angle - start, 360);
  if (distance > span) return 0;
  // The fade covers 12% of the span at each end. With a span of 100, an angle 6 degrees inside has
  // the fraction 0.5, and the smooth curve also gives 0.5.
  const fraction = Math.min(distance, span - distance) / (0.12 * span);
  return fraction >= 1 ? 1 : fraction * fraction * (3 - 2 * fraction);
}

function listStopAngles(count: number, start: number, span: number): number[] {
  const even = Array.from({ length: count + 1 }, (_, stop) => (stop * 360) / count);
  if (span >= 360) return even;
  // The even stops can be 30 degrees apart, too far for a short fade, so the start, middle and end
  // of both fades get their own stops.
  const ends = [0, 0.06, 0.12, 0.88, 0.94, 1].map((share) => modulo(start + share * span, 360));
  return [...even, ...ends].sort((one, other) => one - other);
}

export function createRingRenderer(eye: EyeSpec) {
  const metal = createMetalRamp(eye.palette);
  const lo = parseHexColor(eye.palette.lo);
  const outline = superellipsePoints(0, 0, 1, eye.aperture, 0, 0, 360, 96);
  // `bandShare` divides by the factors that `drawRing` multiplies with, so a ring at its own depth
  // `u` has the width `ring.band` while the eye is open.
  const rings = eye.rings.map((ring) => ({
    ring,
    bandShare: ring.band / (eye.band0 * spiralPoint(eye, ring.u).s ** 0.8),
    degreesPerSecond: 360 / ring.period,
    rotation: 0,
  }));

  function traceOutline(
    context: CanvasRenderingContext2D,
    center: Point,
    radius: number,
    rotation: number,
    steps: number,
  ) {
    context.beginPath();
    // A superellipse with exponent 2 is a circle, which looks the same at any rotation.
    if (eye.aperture === 2) {
      context.arc(center.x, center.y, radius, 0, fullTurn);
      return;
    }
    const cos = Math.cos(rotation * radians) * radius;
    const sin = Math.sin(rotation * radians) * radius;
    const step = Math.max(1, Math.round(96 / steps));
    for (let index = 0; index < outline.length; index += step) {
      const { x, y } = outline[index] as Point;
      context.lineTo(center.x + x * cos - y * sin, center.y + x * sin + y * cos);
    }
    context.closePath();
  }

  /** Draws one ring at a depth of the tunnel. `scale` is in pixels per drawing unit. */
  function drawRing(
    context: CanvasRenderingContext2D,
    { ring, bandShare, rotation: turned }: (typeof rings)[number],
    depth: number,
    motion: Motion,
    tier: QualityTier,
    scale: number,
  ) {
    const count = rings.length;
    // Rings fade in over the first 0.7 positions and out over the last 0.9, which hides the jump
    // from the deepest position to the outermost. With 6 rings, the depths 0.35 and 5.55 both give
    // 0.5.
    const visibility = Math.min(1, depth / 0.7) * Math.min(1, (count - depth) / 0.9);
    if (visibility <= 0.01) return;
    const frame = spiralPoint(eye, depth);
    const share = Math.min(1, depth / (count - 1));
    // When the eye is closed, the outermost ring shrinks to 72% and the deepest to 96%.
    const blinkScale = 1 - motion.blink * (1 - (0.72 + 0.24 * share));
    const center = {
      x: lerp(eye.center.x, frame.x, blinkScale) * scale,
      y: lerp(eye.center.y, frame.y, blinkScale) * scale,
    };
    const radius = eye.R0 * frame.s * blinkScale;
    const band = eye.band0 * bandShare * frame.s ** 0.8 * blinkScale;
    const alpha = (1 - 0.64 * share ** 0.8) * visibility * motion.dim;
    const rotation = ring.start + turned;
    const middle = radius - band / 2;
    const stops = listStopAngles(tier.gradientStops, rotation, ring.span);

    const createRingGradient = (colorAt: (angle: number) => Color, opacity: number) => {
      const gradient = context.createConicGradient(0, center.x, center.y);
      for (const angle of stops) {
        const fade = getOpacityAt(angle, rotation, ring.span);
        gradient.addColorStop(angle / 360, formatRgba(colorAt(angle), opacity * fade));
      }
      return gradient;
    };
    const stroke = (at: number, width: number, opacity: number) => {
      context.globalAlpha = opacity;
      context.lineWidth = width;
      traceOutline(context, center, at * scale, rotation, tier.outlineSteps);
      context.stroke();
    };

    const dark = mixColors(black, lo, Math.min(1, (alpha * 0.4) / 0.94));
    const isClosed = ring.span >= 360;
    context.strokeStyle = isClosed
      ? formatRgba(dark, 0.94 * visibility)
      : createRingGradient(() => dark, 0.94 * visibility);
    // The dark base is slightly wider than the band and nearly opaque, so it covers deeper rings
    // below the metal.
    stroke(middle, (band + 0.6) * scale, 1);

    // The position repeats after a full turn, so the colours at 0 and 360 degrees match and a
    // closed ring has no seam.
    context.strokeStyle = createRingGradient(
      (angle) => metal(modulo((angle * radians - motion.sheen - 0.85 * ring.id) / fullTurn, 1)),
      1,
    );
    if (ring.ticks) {
      const stretch = scale * frame.s * 1.6;
      context.setLineDash([ring.ticks.dash * stretch, ring.ticks.gap * stretch]);
      stroke(middle, 0.88 * band * scale, 0.9 * alpha);
      // Otherwise the lines below would be dashed too.
      context.setLineDash([]);
    }
    const lines = Math.min(ring.lines, tier.lines);
    const width = (0.22 + 0.5 * frame.s) * scale;
    for (let line = 0; line < lines; line += 1) {
      // Three lines lie at the outer edge, the middle and the inner edge. A single line would
      // divide 0 by 0.
      const at = lines === 1 ? middle : radius - (line * band) / (lines - 1);
      stroke(at, line === 0 ? 1.6 * width : width, line === 0 ? alpha : 0.72 * alpha);
    }
  }

  return {
    advance({ rate }: Motion, seconds: number) {
      for (const ring of rings) {
        ring.rotation += seconds * ring.degreesPerSecond * rate * eye.speed * 0.6;
      }
    },

    /**
     * The rings move one position deeper for each unit of `phase`. The deepest ring returns as
     * the outermost one.
     */
    draw(context: CanvasRenderingContext2D, motion: Motion, tier: QualityTier, scale: number) {
      const wholeSteps = Math.floor(motion.phase);
      context.lineCap = 'butt';
      for (let position = rings.length - 1; position >= 0; position -= 1) {
        // With 5 rings and a phase of 2.3, position 0 holds ring 3 at depth 0.3. At phase 3 the
        // same ring is at position 1, so its depth grows without a jump.
        const ring = rings[modulo(position - wholeSteps, rings.length)];
        if (ring)
          drawRing(context, ring, position + motion.phase - wholeSteps, motion, tier, scale);
      }
      // The void and the stars are drawn next on the same context and would inherit the opacity.
      context.globalAlpha = 1;
    },
  };
}
