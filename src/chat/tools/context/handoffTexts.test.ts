/*
 * Checks the wording and shortening of titles and the layout of the preamble.
 */
import { expect, it } from 'vitest';
import { continuationPreamble, continuationTitle } from './handoffTexts';

it('titles a continued thread after the old one, and starts it with the summary', () => {
  expect(continuationTitle(' A  plan ', 'en')).toBe('Continued: A plan');
  expect(continuationTitle('', 'ru')).toBe('Продолжение');
  expect(continuationTitle('x'.repeat(60), 'en')).toBe(`Continued: ${'x'.repeat(43)}…`);
  // The cut after 43 code units would split the first emoji, so its half is dropped and 42 letters
  // remain.
  expect(continuationTitle(`${'x'.repeat(42)}🦁🦁`, 'en')).toBe(`Continued: ${'x'.repeat(42)}…`);
  expect(continuationPreamble(' All \n', 'en').split('\n').slice(0, 4)).toEqual([
    'Context from the previous chat (summary):',
    '',
    'All',
    '',
  ]);
});
