/*
 * Draws the raw traits of an eye from one stream of random numbers and rounds many of them for
 * use. The statements run in the order of the draws, so even a harmless-looking reordering shifts
 * what follows. The number of draws also varies: the aperture takes one or two and the rings take
 * six each, which moves all that is drawn after them.
 */
import { lerp, type Point, polar, roundPoint, roundTo } from './geometry';

/** The random numbers of one ring, each from 0 to 1. */
export interface RingDraws {
  span: number;
  closed: number;
  ticks: number;
  speed: number;
  flip: number;
  band: number;
}

/**
 * Draws all that is random about an eye. Every value depends on how many were drawn before it: one
 * draw more, less or elsewhere gives every bot another face.
 */
export function drawTraits(random: () => number) {
  const draw = (from: number, to: number) => lerp(from, to, random());

  // Rounding makes 8 and 15 half as likely as the counts between them.
  const ringCount = Math.round(draw(8, 15));
  const vanishAngle = random() * 2 * Math.PI;
  const vanish: Point = roundPoint(polar(vanishAngle, draw(12, 30)));
  const turnsLeft = random() < 0.5;
  const curve = roundTo((turnsLeft ? -1 : 1) * draw(0.05, 0.22), 3);
  const twist = roundTo(draw(8, 34), 1);
  const isHairline = random() < 0.45;
  // Either branch takes exactly one number, so the style does not shift later draws.
  const band0 = roundTo(isHairline ? draw(2.6, 4.6) : draw(6.5, 10.5), 2);
  const aperture = random() < 0.55 ? 2 : roundTo(draw(2.4, 3.3), 2);
  const moire = Math.round(isHairline ? draw(2, 3) : draw(4, 7));
  const stars = roundTo(draw(0.45, 1), 2);
  const speed = roundTo(draw(0.7, 1.4), 2);
  const glow = roundTo(draw(0.55, 1), 2);
  const glowSize = roundTo(draw(0.75, 1.4), 2);
  const sheenSpeed = roundTo(draw(0.25, 0.6), 2);
  const blinkMin = roundTo(draw(6, 8), 1);
  // Built on the minimum, so it stays at least 2 above it: 6.4 leads to something from 8.4 to
  // 10.4.
  const blinkMax = roundTo(blinkMin + draw(2, 4), 1);
  const breath = roundTo(draw(5, 7), 1);
  const innerRadius = draw(13, 20);
  const hasTwoPupils = random() < 0.4;
  const lightAngle = random() * 2 * Math.PI;
  const lightShare = draw(0.08, 0.3);
  const startAngle = random() * 360;
  const ringDraws = Array.from({ length: ringCount }, (): RingDraws => {
    // Named one by one to fix the order of the draws, with `band` last.
    const span = random();
    const closed = random();
    const ticks = random();
    const speedDraw = random();
    const flip = random();
    return { span, closed, ticks, speed: speedDraw, flip, band: random() };
  });
  // A whole number from 3 to 7, as long as `random` stays below 1.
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
