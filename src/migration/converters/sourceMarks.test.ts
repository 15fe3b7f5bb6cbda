/*
 * Checks that source marks in ChatGPT answers become readable text and that Grok's render elements
 * disappear while ordinary HTML stays.
 */
import { expect, it } from 'vitest';
import { removeGrokMarks, replaceChatGptMarks } from './sourceMarks';

const mark = (...parts: string[]) => `\uE200${parts.join('\uE202')}\uE201`;

it.each([
  ['a source with a link', `Go to Ramiro ${mark('cite', 'turn0')}.`, 'Go to Ramiro ([$&](x)).'],
  ['a source without a link is removed', `It is open ${mark('cite', 'turn9')}.`, 'It is open.'],
  [
    'a named entity becomes its name',
    `In ${mark('entity', '["city","Lisbon","Portugal"]')} it rains.`,
    'In Lisbon it rains.',
  ],
  ['a text without marks stays unchanged', 'Plain.', 'Plain.'],
])('converts the source marks in a ChatGPT answer: %s', (_, text, expected) => {
  // The first entry would replace all spaces if references without a mark were not skipped. The $&
  // must come out literally, which a plain replacement string would not do. A null alt leaves its
  // mark to the final removal, along with the space before it.
  const content_references = [
    { matched_text: ' ', alt: 'nothing' },
    { matched_text: mark('cite', 'turn0'), alt: '([$&](x))' },
    { matched_text: mark('cite', 'turn9'), alt: null },
  ];
  expect(replaceChatGptMarks(text, { content_references })).toBe(expected);
});

it('removes only the render elements from a Grok answer', () => {
  const card = '<grok:render type="x"><argument name="id">0</argument></grok:render>';
  expect(removeGrokMarks(`120 m${card}, <b>tall</b>.${card}`)).toBe('120 m, <b>tall</b>.');
});
