/*
 * Checks that the shown text translates the default greeting and drops a file marker only if an
 * attachment has that name.
 */
import { expect, it } from 'vitest';
import { defaultGreetingText } from '../../i18n/botText';
import { shownText } from './shownText';

const notes = { kind: 'file' as const, name: 'notes.txt', path: 'files/1/notes.txt' };

it.each([
  ['the greeting in the language of the reader', defaultGreetingText, /^Hello\. I.m Tolva/],
  ['no file that stands below', 'Read this\n\n⟦📎 notes.txt⟧', /^Read this$/],
  ['a file that is missing below', 'See ⟦📎 plan.pdf⟧', /^See ⟦📎 plan\.pdf⟧$/],
])('shows %s', (_, text, shown) => {
  // Each case gets the same attachment, so only `plan.pdf` has no match and keeps its marker.
  expect(shownText({ text, attachments: [notes] })).toMatch(shown);
});
