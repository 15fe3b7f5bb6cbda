/*
 * Draws the metal rings of the tunnel at depths that change with the motion. `createRings`
 * prepares what stays constant, such as the colour ramp and the outline, and keeps a rotation for
 * each ring. The caller advances the rotations and then draws; the phase in the motion decides
 * which ring is at which depth. Each visible ring gets a dark base, then optional ticks, then fine
 * lines, with less detail on slower tiers.
 */
import { type Color, parseHexColor } from '../../../shell/theme/parseHexColor';
import { lerp, type Point, spiralPoint, superellipsePoints } from '../model/geometry';
import type { EyeSpec } from '../model/types';
import { createMetalRamp, mixColors, writeColor } from './metal';
import type { Motion } from './motion';
import type { Tier } from './tiers';

const radians = Math.PI / 180;
const turn = 2 * Math.PI;
const black: Color = [6, 6, 7];

/**
 * Keeps negative values in range too: `wrap(-30, 360)` is 330, where `%` alone would give -30.
 */
const wrap = (value: number, size: number) => ((value % size) + size) % size;

/** How visible an open ring is at an angle: it fades out towards both ends. */
function fadeAt(angle: number, start: number, span: number): number {
  if (span >= 360) return 1;
  const from = wrap(angle - start, 360);
  if (from > span) return 0;
  // The fade covers 12% of the span at each end. With a start of 350 and a span of 100, the angle
  // 356 is 6 degrees in, so the share is 6 / 12 = 0.5 and the smoothed result is also 0.5.
  const share = Math.min(from, span - from) / (0.12 * span);
  return share >= 1 ? 1 : share * share * (3 - 2 * share);
}

function listStopAngles(count: number, start: number, span: number): number[] {
  const even = Array.from({ length: count + 1 }, (_, stop) => (stop * 360) / count);
  if (span >= 360) return even;
  // Evenly spaced stops could miss the short fades, so an open ring gets extra ones at the start,
  // middle and end of each fade.
  const ends = [0, 0.06, 0.12, 0.88, 0.94, 1].map((share) => wrap(start + share * span, 360));
  return [...even, ...ends].sort((one, other) => one - other);
}

export function createRings(eye: EyeSpec) {
  const metal = createMetalRamp(eye.palette);
  const lo = parseHexColor(eye.palette.lo);
  // One outline of radius 1 serves all rings; `trace` scales and turns it for each stroke.
  const outline = superellipsePoints(0, 0, 1, eye.aperture, 0, 0, 360, 96);
  // `bandShare` compares the ring's band with the usual band at its original depth. `drawRing`
  // multiplies it by the size at the current depth, so a ring keeps its character as it sinks and
  // has exactly `ring.band` at its original place.
  const rings = eye.rings.map((ring) => ({
    ring,
    bandShare: ring.band / (eye.band0 * spiralPoint(eye, ring.u).s ** 0.8),
    degreesPerSecond: 360 / ring.period,
    rotation: 0,
  }));

  function trace(
    context: CanvasRenderingContext2D,
    center: Point,
    radius: number,
    rotation: number,
    steps: number,
  ) {
    context.beginPath();
    // A circle's outline looks the same at any rotation, so an arc replaces the list of points.
    if (eye.aperture === 2) {
      context.arc(center.x, center.y, radius, 0, turn);
      return;
    }
    const cos = Math.cos(rotation * radians) * radius;
    const sin = Math.sin(rotation * radians) * radius;
    // Slower tiers skip points: 24 steps use every fourth one.
    const every = Math.max(1, Math.round(96 / steps));
    for (let index = 0; index < outline.length; index += every) {
      const { x, y } = outline[index] as Point;
      context.lineTo(center.x + x * cos - y * sin, center.y + x * sin + y * cos);
    }
    context.closePath();
  }

  /** Draws one ring at a depth of the tunnel; `scale` is the number of pixels of a unit. */
  function drawRing(
    context: CanvasRenderingContext2D,
    { ring, bandShare, rotation: turned }: (typeof rings)[number],
    depth: number,
    motion: Motion,
    tier: Tier,
    scale: number,
  ) {
    const count = rings.length;
    // Rings fade in over the first 0.7 of a place and out over the last 0.9. Both ends reach 0,
    // which hides the jump of a ring from the deepest place back to the rim.
    const visible = Math.min(1, depth / 0.7) * Math.min(1, (count - depth) / 0.9);
    if (visible <= 0.01) return;
    const frame = spiralPoint(eye, depth);
    const share = Math.min(1, depth / (count - 1));
    // A blink pulls the rim in most: fully closed, the outermost ring shrinks to 0.72 and the
    // deepest to 0.96.
    const squeeze = 1 - motion.blink * (1 - (0.72 + 0.24 * share));
    const center = {
      x: lerp(eye.center.x, frame.x, squeeze) * scale,
      y: lerp(eye.center.y, frame.y, squeeze) * scale,
    };
    const radius = eye.R0 * frame.s * squeeze;
    const band = eye.band0 * bandShare * frame.s ** 0.8 * squeeze;
    const alpha = (1 - 0.64 * share ** 0.8) * visible * motion.dim;
    const rotation = ring.start + turned;
    // A stroke lies evenly on both sides of its path, so this makes `radius` the outer edge of the
    // band.
    const middle = radius - band / 2;
    const stops = listStopAngles(tier.gradientStops, rotation, ring.span);

    const paintRound = (colorAt: (angle: number) => Color, opacity: number) => {
      const gradient = context.createConicGradient(0, center.x, center.y);
      for (const angle of stops) {
        const fade = fadeAt(angle, rotation, ring.span);
        gradient.addColorStop(angle / 360, writeColor(colorAt(angle), opacity * fade));
      }
      return gradient;
    };
    const stroke = (at: number, width: number, opacity: number) => {
      context.globalAlpha = opacity;
      context.lineWidth = width;
      trace(context, center, at * scale, rotation, tier.outlineSteps);
      context.stroke();
    };

    const dark = mixColors(black, lo, Math.min(1, (alpha * 0.4) / 0.94));
    // A closed ring has no ends to fade, so a plain colour does and saves a gradient.
    const isClosed = ring.span >= 360;
    context.strokeStyle = isClosed
      ? writeColor(dark, 0.94 * visible)
      : paintRound(() => dark, 0.94 * visible);
    // The base is 0.6 units wider than the band, so a dark edge shows around the metal.
    stroke(middle, (band + 0.6) * scale, 1);

    // The opacity is 1 here because `stroke` sets it through `globalAlpha`. The offset of 0.85
    // radians per ring turns the sheen a little from one ring to the next.
    context.strokeStyle = paintRound(
      (angle) => metal(wrap((angle * radians - motion.sheen - 0.85 * ring.id) / turn, 1)),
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
      // Lines spread from the outer edge to the inner one: three lines on a band of 6 at radius 50
      // lie at 50, 47 and 44. A single line goes in the middle, which also avoids dividing by
      // zero.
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

    /** The rings sink one place per unit of the phase; the deepest comes back at the rim. */
    draw(context: CanvasRenderingContext2D, motion: Motion, tier: Tier, scale: number) {
      const sunk = Math.floor(motion.phase);
      context.lineCap = 'butt';
      // The deepest place is painted first, so outer rings cover inner ones.
      for (let place = rings.length - 1; place >= 0; place -= 1) {
        // With five rings and a phase of 2.25, `sunk` is 2: ring 0 is at depth 2.25, and ring 3 is
        // at the rim with depth 0.25.
        const ring = rings[wrap(place - sunk, rings.length)];
        if (ring) drawRing(context, ring, place + motion.phase - sunk, motion, tier, scale);
      }
      // The dark centre and the stars drawn next would otherwise inherit the opacity of the last
      // line.
      context.globalAlpha = 1;
    },
  };
}
