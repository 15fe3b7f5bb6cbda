// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { deviceStorage } from '../../../engine/deviceStorage';
import { resolveEyeLook } from './resolveEyeLook';

/**
 * Variant 7 differs from the default 0, which shows whether a row took its variant from here.
 */
const fallback = { family: 'rose', variant: 7 };

it.each([
  ['the look chosen on this device', 'chosen', 'cyan', fallback, { family: 'violet', variant: 3 }],
  [
    'the bot colour from the engine before the fallback',
    'other',
    'chrome',
    fallback,
    { family: 'platinum', variant: 7 },
  ],
  [
    'the bot colour from the engine without a fallback',
    'other',
    'blue',
    undefined,
    { family: 'ice', variant: 0 },
  ],
  ['the fallback if the stored look is invalid', 'broken', 'magenta', fallback, fallback],
  ['null without any look', 'other', undefined, undefined, null],
])('selects the look of the eye: %s', (_, id, color, given, expected) => {
  // Variants run from 0 to 23, so 24 makes the second entry invalid. The id `other` has no entry,
  // which leaves its rows to the bot colour and the fallback.
  const stored = {
    chosen: { family: 'violet', variant: 3 },
    broken: { family: 'ice', variant: 24 },
  };
  deviceStorage.write('tolva-2a-bot-appearances-v1', JSON.stringify(stored));
  // Cyan would give ice, so the first row also proves that the stored look wins over the colour.
  expect(resolveEyeLook({ id, color }, given)).toEqual(expected);
});
