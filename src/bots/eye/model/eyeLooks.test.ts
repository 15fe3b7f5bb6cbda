/*
 * Pins the exact families and variants picked for fixed seeds, then checks the rules behind them:
 * neighbours differ in colour and shape, and gold is not handed out as a substitute. The lookup
 * from bot colour to family is covered last.
 */
import { expect, it } from 'vitest';
import { botColorToFamily } from './eyeFamilies';
import { pickDistinctEyeLooks, traitDistance } from './eyeLooks';
import { spreadEyeFamilies } from './spreadEyeFamilies';

const write = (seeds: string[], back?: number) =>
  pickDistinctEyeLooks(seeds, back)
    .map(({ family, variant }) => `${family}${variant}`)
    .join(' ');

it('selects the expected looks for fixed seeds', () => {
  // Places 9 to 13 repeat id-0 to id-4. Variant 0 of a repeated seed has the traits of the earlier
  // eye, so the search moves on and these five end in 1.
  const seeds = Array.from({ length: 14 }, (_, place) => `id-${place % 9}`);
  expect(write(seeds, 1)).toBe(
    'gold0 ember0 emerald0 champagne0 rose0 ember0 platinum1 violet0 platinum0 gold1 ember1 emerald1 champagne1 rose1',
  );
  expect(write(['bot-0', 'bot-1', 'bot-2'])).toBe('violet0 rose0 emerald0');
});

it.each([1, 3])('gives neighbours in a long list clearly different eyes (back %i)', (back) => {
  const seeds = Array.from({ length: 60 }, (_, place) => `bot ${place}`);
  const looks = pickDistinctEyeLooks(seeds, back);
  for (const [place, look] of looks.entries()) {
    for (const other of [looks[place - 1], looks[place - back]]) {
      // Place 0 has no neighbour at all, and places before `back` have none above them.
      if (!other) continue;
      expect(look.family).not.toBe(other.family);
      expect(traitDistance(look.traits, other.traits)).toBeGreaterThanOrEqual(2);
    }
  }
});

it('never replaces a colour family that is taken by gold', () => {
  expect(spreadEyeFamilies(['bot-5', 'bot-5', 'bot-5'])).toEqual(['gold', 'ember', 'gold']);
  // The own family of bot-1 is violet, so the repeats need substitutes, and gold must be passed
  // over among them.
  const sameSeeds = spreadEyeFamilies(Array(40).fill('bot-1'), 2);
  expect(sameSeeds).not.toContain('gold');
});

it.each([
  ['coral', 'ember'],
  ['chrome', 'platinum'],
  ['magenta', null],
  [undefined, null],
])('converts the bot colour %s to the colour family %s', (color, family) => {
  expect(botColorToFamily(color)).toBe(family);
});
