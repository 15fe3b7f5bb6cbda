/** The drawing is a square of 200 units. The y axis points down, and angles grow clockwise. */
export const middle = 100;
export const outerRadius = 94;

export interface Point {
  x: number;
  y: number;
}

export const lerp = (from: number, to: number, fraction: number) => from + (to - from) * fraction;

export const roundTo = (value: number, decimals: number) =>
  Math.round(value * 10 ** decimals) / 10 ** decimals;

export const roundPoint = ({ x, y }: Point): Point => ({ x: roundTo(x, 2), y: roundTo(y, 2) });

export const polarToPoint = (angle: number, distance: number): Point => ({
  x: Math.cos(angle) * distance,
  y: Math.sin(angle) * distance,
});

export interface Tunnel {
  growth: number;
  curve: number;
  vanish: Point;
}

/**
 * Returns the centre and scale of the tunnel at a ring. Fractions are positions between two
 * rings.
 */
export function spiralPoint({ growth, curve, vanish }: Tunnel, ring: number) {
  const shrink = growth ** ring;
  const turn = curve * ring;
  const x = -vanish.x / shrink;
  const y = -vanish.y / shrink;
  return {
    x: middle + vanish.x + x * Math.cos(turn) - y * Math.sin(turn),
    y: middle + vanish.y + x * Math.sin(turn) + y * Math.cos(turn),
    s: 1 / shrink,
  };
}

const radians = Math.PI / 180;

/**
 * Returns points of a superellipse, which is a circle for exponent 2 and a rounded square for
 * higher ones. Angles are in degrees.
 */
export function superellipsePoints(
  cx: number,
  cy: number,
  radius: number,
  exponent: number,
  rotation: number,
  start = 0,
  span = 360,
  stepsPerTurn = 72,
): Point[] {
  const power = 2 / exponent;
  const applyExponent = (value: number) => Math.sign(value) * Math.abs(value) ** power;
  const steps = Math.max(2, Math.round((stepsPerTurn * span) / 360));
  const cos = Math.cos(rotation * radians);
  const sin = Math.sin(rotation * radians);
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = (start + (span * step) / steps) * radians;
    const x = radius * applyExponent(Math.cos(angle));
    const y = radius * applyExponent(Math.sin(angle));
    return { x: cx + x * cos - y * sin, y: cy + x * sin + y * cos };
  });
}
