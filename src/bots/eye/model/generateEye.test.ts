/*
 * Guards the promise that a seed gives the same eye everywhere. Fixed values cover the hash and
 * the random numbers first, then whole eyes at several detail levels, and finally the geometry of
 * one small eye. The remaining cases cover brand names, ignored options and the size limits of the
 * detail levels.
 */
import { expect, it } from 'vitest';
import { eyeDetailForSize, generateEye } from './generateEye';
import { hashSeed, seededRandom } from './random';

it('generates the same hashes and random numbers on every device', () => {
  expect(hashSeed('abc')).toBe(0x14bf8c6c);
  expect(hashSeed('')).toBe(0x5265513b);
  expect(seededRandom(0)()).toBeCloseTo(0.2664292, 7);
});

// Expected values from an independent implementation. If a row changes, every bot gets another
// eye.
it.each([
  ['tolva', { detail: 'full' }, 'gold', '57178f00', 'f0c77485'],
  ['tolva', { detail: 'small' }, 'gold', '57178f00', '9c1eb644'],
  ['bot-1', { detail: 'medium' }, 'violet', '9dc28eef', 'b03fdea8'],
  ['bot-2', {}, 'emerald', 'bf28af2f', 'a58d2584'],
  ['ledger', { detail: 'small', variant: 5 }, 'violet', 'ff8e10c2', '139d6035'],
  ['', { detail: 'small', variant: 5 }, 'ice', '951320ac', 'fd9f6d9d'],
  ['', {}, 'ice', 'cb92c810', '1811d947'],
  ['Привет 👁', { detail: 'medium', family: 'rose', variant: 23 }, 'rose', 'a0990c4c', '33197f37'],
] as const)('generates the expected eye for "%s" with %j', (seed, options, family, look, rings) => {
  const eye = generateEye(seed, options);
  expect(eye.palette.id).toBe(family);
  // The signature leaves out the detail level and the rings, so both tolva rows share 57178f00
  // while their ring hashes differ. A change in the ring maths alone shows up only in the last
  // column.
  expect(eye.sig).toBe(look);
  expect(hashSeed(JSON.stringify(eye.rings)).toString(16)).toBe(rings);
});

it('calculates the positions of the void, the lights and the rings', () => {
  const eye = generateEye('scout', { detail: 'small', family: 'ice', variant: 3 });
  expect(eye).toMatchObject({
    growth: 1.1185,
    center: { x: 126.75, y: 135.53 },
    voidR: 16.76,
    light: { x: -2, y: -2.75 },
    breath: 6.7,
    sheenSpeed: 0.5,
  });
  // Small eyes have open arcs, but the deepest ring is closed.
  expect(eye.rings.map((ring) => ring.span >= 360)).toEqual([...Array(5).fill(false), true]);
  // This ring has t 1, so the fades reach their inner ends: opacity 0.55 and blink 0.96. Its
  // radius is 94 / 1.1185 ** 14, about 19.6.
  expect(eye.rings.at(-1)).toEqual({
    id: 14,
    u: 14,
    t: 1,
    r: 19.6,
    cx: 127,
    cy: 134.69,
    band: 5.85,
    lines: 1,
    lineWidth: 2.2,
    start: 136,
    span: 360,
    ticks: null,
    opacity: 0.55,
    period: -38.7,
    blink: 0.96,
  });
});

// Brand names are matched without regard to case or outer spaces. A given family replaces the gold
// but not the second pupil.
it('the eyes of the brand names keep two pupils in every colour', () => {
  for (const seed of [' Tolva ', 'LUMI']) {
    expect(generateEye(seed)).toMatchObject({ pupils: 2, palette: { id: 'gold' } });
    expect(generateEye(seed, { family: 'rose' })).toMatchObject({
      pupils: 2,
      palette: { id: 'rose' },
    });
  }
});

it('uses the default eye for variant 0 and an unknown colour family', () => {
  // Teal is a bot colour, not a family id, so generateEye falls back to the family of the seed.
  expect(generateEye('scout', { variant: 0, family: 'teal' })).toEqual(generateEye('scout'));
});

it.each([
  [64, 'small'],
  [65, 'medium'],
  [159, 'medium'],
  [160, 'full'],
])('uses for a size of %i pixels the detail level %s', (size, detail) => {
  expect(eyeDetailForSize(size)).toBe(detail);
});
