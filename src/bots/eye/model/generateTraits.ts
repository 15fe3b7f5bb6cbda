/*
 * Turns a stream of random numbers into the raw traits of one eye. Shape and motion come first,
 * then six draws for each ring, and last the two values that only matter for small eyes. Most
 * values are rounded here, before generateEye builds the geometry and the signature from them.
 */
import { lerp, type Point, polarToPoint, roundPoint, roundTo } from './geometry';

/** The random values of one ring, each from 0 to 1. */
export interface RingDraws {
  span: number;
  closed: number;
  ticks: number;
  speed: number;
  flip: number;
  band: number;
}

/**
 * Generates the random traits of an eye. Do not add, remove or reorder calls of `random`: each
 * value depends on the number of calls before it, so every bot would get another eye.
 */
export function generateTraits(random: () => number) {
  const randomBetween = (from: number, to: number) => lerp(from, to, random());

  // Rounding gives 8 and 15 half the chance of the counts between them.
  const ringCount = Math.round(randomBetween(8, 15));
  const vanishAngle = random() * 2 * Math.PI;
  const vanish: Point = roundPoint(polarToPoint(vanishAngle, randomBetween(12, 30)));
  const turnsLeft = random() < 0.5;
  // The size is at least 0.05, so the curve is never 0 and its sign can serve as the direction of
  // the eye.
  const curve = roundTo((turnsLeft ? -1 : 1) * randomBetween(0.05, 0.22), 3);
  const twist = roundTo(randomBetween(8, 34), 1);
  const isHairline = random() < 0.45;
  // Both branches draw once, so the style does not shift the values after it.
  const band0 = roundTo(isHairline ? randomBetween(2.6, 4.6) : randomBetween(6.5, 10.5), 2);
  // A round aperture takes one draw and a squircle two, so the later values depend on this branch.
  // The exact 2 also matters: the trait comparison tests for it.
  const aperture = random() < 0.55 ? 2 : roundTo(randomBetween(2.4, 3.3), 2);
  const moire = Math.round(isHairline ? randomBetween(2, 3) : randomBetween(4, 7));
  const stars = roundTo(randomBetween(0.45, 1), 2);
  const speed = roundTo(randomBetween(0.7, 1.4), 2);
  const glow = roundTo(randomBetween(0.55, 1), 2);
  const glowSize = roundTo(randomBetween(0.75, 1.4), 2);
  const sheenSpeed = roundTo(randomBetween(0.25, 0.6), 2);
  const blinkMin = roundTo(randomBetween(6, 8), 1);
  const blinkMax = roundTo(blinkMin + randomBetween(2, 4), 1);
  const breath = roundTo(randomBetween(5, 7), 1);
  const innerRadius = randomBetween(13, 20);
  const hasTwoPupils = random() < 0.4;
  const lightAngle = random() * 2 * Math.PI;
  const lightShare = randomBetween(0.08, 0.3);
  const startAngle = random() * 360;
  // Rings that a lower detail level hides get their draws too, so a ring keeps its values at every
  // level.
  const ringDraws = Array.from({ length: ringCount }, (): RingDraws => {
    const span = random();
    const closed = random();
    const ticks = random();
    const speedDraw = random();
    const flip = random();
    return { span, closed, ticks, speed: speedDraw, flip, band: random() };
  });
  // Gives 3 to 7, always below the minimum ringCount of 8, so the rings chosen for a small eye are
  // all different.
  const smallRings = 3 + Math.floor(random() * 5);
  const arcs = random() < 0.5;

  return {
    ringCount,
    vanish,
    curve,
    twist,
    style: isHairline ? ('hairline' as const) : ('bold' as const),
    band0,
    aperture,
    moire,
    stars,
    speed,
    glow,
    glowSize,
    sheenSpeed,
    blink: { min: blinkMin, max: blinkMax },
    breath,
    innerRadius,
    hasTwoPupils,
    lightAngle,
    lightShare,
    startAngle,
    ringDraws,
    smallRings,
    arcs,
  };
}
