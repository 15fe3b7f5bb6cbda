/*
 * Tests finding a trigger before the caret and replacing it with a suggestion.
 */
import { expect, it } from 'vitest';
import { composerTriggerAt, insertSuggestion } from './trigger';

// Each row has a text and the trigger expected at its end, or null. The rows with 40 and 41
// characters cover the longest query allowed.
it.each([
  ['and/', null],
  ['Hello /fi', null],
  [' /fi', '/fi'],
  ['Hello\n/fi', '/fi'],
  ['(@mi', '@mi'],
  ['Hello @', '@'],
  ['mail@example', null],
  ['@mira @ot', '@ot'],
  ['@a/b', null],
  [`Hello @${'x'.repeat(40)}`, `@${'x'.repeat(40)}`],
  [`Hello @${'x'.repeat(41)}`, null],
  [`@${'x'.repeat(41)}`, null],
])('finds the trigger at the end of "%s"', (text, expected) => {
  const trigger = composerTriggerAt(text, text.length);
  expect(trigger && trigger.kind + trigger.query).toBe(expected);
  if (trigger) expect(text.slice(trigger.start, trigger.end)).toBe(expected);
});

// The "|" in the expected text marks the caret. A space is added only if none follows and the
// inserted text is not empty.
it.each([
  ['Ask @mi now', 4, 7, '@Mira', 'Ask @Mira| now'],
  ['Ask @mi', 4, 7, '@"Anna B"', 'Ask @"Anna B" |'],
  ['One\n/fi', 4, 7, '', 'One\n|'],
])('inserts a suggestion into "%s"', (text, start, end, inserted, expected) => {
  const { value, caret } = insertSuggestion(text, { start, end }, inserted);
  expect(`${value.slice(0, caret)}|${value.slice(caret)}`).toBe(expected);
});
