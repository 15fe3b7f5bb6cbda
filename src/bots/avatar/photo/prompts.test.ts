/*
 * Pins the trimming: a description of one space counts as empty, so both defaults appear.
 */
import { expect, it } from 'vitest';
import { buildMascotPrompt } from './prompts';

it('uses defaults in the mascot prompt for an empty description and name', () => {
  expect(buildMascotPrompt(' ', 'Honey', '')).toMatch(
    /for the bot “Tolva”: playful and modern\. Main colour “Honey”/,
  );
});
