/*
 * Checks how `splitMemory` turns notes into statements. Each table row has a title, a text and the
 * expected statements in their order. The first table covers headings that are put before what
 * follows them, the second covers headings and blocks that stay as they are. The remaining tests
 * cover headings that are left out, long texts and speed.
 */
import { expect, test } from 'vitest';
import { expectSinglePass } from '../testSpeed';
import { splitMemory } from './splitMemory';

// In the wrapped case, only the last sentence of the paragraph becomes the heading, so "Ada
// wrote." stands alone. The numbers 1 and 2 of the indented list are dropped because they are
// neighbours.
test.each<[string, string, string[]]>([
  [
    'lines with a colon',
    'Allergies:\n- Nuts\n- Cats\nLikes:\n- Green tea\n\nNever mention:\n\n• My brother Paul',
    ['Allergies: Nuts', 'Allergies: Cats', 'Likes: Green tea', 'Never mention: My brother Paul'],
  ],
  [
    'Markdown headings of several levels, and a list without any',
    '- Sings\n\n## Никогда не упоминать\n\n### Семья\n\n- Брата Павла\n\n## Аллергия\nОрехи',
    ['Sings', 'Никогда не упоминать: Семья: Брата Павла', 'Аллергия: Орехи'],
  ],
  [
    'bold and italic lines',
    '**Work**\n\nRuns a studio.\n\nPaints.\n\n*Recent months*\n\nPlans **a park**\n\n__Home:__\n\nBonn',
    [
      'Work: Runs a studio.',
      'Work: Paints.',
      'Work: Recent months: Plans **a park**',
      'Home: Bonn',
    ],
  ],
  [
    'a list item above an indented list',
    '- Familie\n  - Kinder:\n    1. Tom\n    2. Ida\n- Likes tea\n- Never mention:\n- Paul',
    ['Familie: Kinder: Tom', 'Familie: Kinder: Ida', 'Likes tea', 'Never mention: Paul'],
  ],
  [
    'a wrapped sentence that announces a list, and a plain line right above one',
    'Ada wrote. These people must\nnever be mentioned:\n- Paul\n\nLikes\n- Tea',
    ['Ada wrote.', 'These people must never be mentioned: Paul', 'Likes: Tea'],
  ],
  [
    'nothing after the list that it announces',
    '**Likes**\n\n- Green tea\n\nLearns Portuguese.',
    ['Likes: Green tea', 'Learns Portuguese.'],
  ],
])('a heading stays with what stands below it: %s', (_, text, expected) => {
  expect(splitMemory(text)).toEqual(expected);
});

// In the date case, 3 and 7 have no neighbouring number, so they count as text and are kept.
test.each<[string, string, string[]]>([
  [
    'a heading that is a sentence or has nothing below it',
    '**I am allergic to nuts.**\n\nLikes tea.\n\n# I live in Bonn.\n\n*Two cats*\n\n## Sings bass',
    ['**I am allergic to nuts.**', 'Likes tea.', 'I live in Bonn.', '*Two cats*', 'Sings bass'],
  ],
  ['an item in bold', '- **Vegetarian**\n- *No nuts*', ['**Vegetarian**', '*No nuts*']],
  ['a single item', '- Has a cat', ['Has a cat']],
  ['the paragraphs of an item', '- Roses\n\n  Red ones\n\nTea', ['Roses\n\n  Red ones', 'Tea']],
  [
    'a date',
    'Termine:\n3. Mai Hochzeit\n7. Juni Fest',
    ['Termine: 3. Mai Hochzeit', 'Termine: 7. Juni Fest'],
  ],
  [
    'a table',
    '| Day | Plan |\n|---|---|\n| Mon | Gym |',
    ['| Day | Plan |\n|---|---|\n| Mon | Gym |'],
  ],
  [
    'code',
    'Deploy:\n\n```sh\n# build\n\n- x\n```\n\n---\n\n- Tea',
    ['Deploy: ```sh\n# build\n\n- x\n```', 'Deploy: Tea'],
  ],
])('keeps %s', (_, text, expected) => {
  expect(splitMemory(text)).toEqual(expected);
});

test('leaves out the headings that Tolva writes itself', () => {
  const notes =
    '# Starting memory from Claude\n\n## Facts\n\n- Tea\n\n## What I remember\n\n- Cats';
  expect(splitMemory(notes)).toEqual(['Tea', 'Cats']);
});

test('splits a long statement without losing a word or its heading', () => {
  // These are 4499 characters. Cuts after a space give chunks of 1800, 1800 and 899.
  const words = 'word '.repeat(900).trim();
  expect(splitMemory(words)).toHaveLength(3);
  expect(splitMemory(words).join('')).toBe(words);
  // Without spaces, the 5000 characters have to be cut at the fixed length.
  const japanese = '猫が好き。'.repeat(1000);
  expect(splitMemory(japanese).join('')).toBe(japanese);
  const below = splitMemory(`## Never mention\n\n${words}`);
  // The heading is repeated before each chunk, so it is removed from each before the comparison.
  // Its 15 characters and a full chunk make 1815, which is below the limit.
  expect(below.map((one) => one.replace(/^Never mention: /, '')).join('')).toBe(words);
  expect(Math.max(...below.map(({ length }) => length))).toBeLessThanOrEqual(2000);
});

test('splits long notes quickly', async () => {
  const notes = ['Likes:\n- Tea\n', '- a:\n', '**A**\n', 'Dr. ', '```\n', '1. a\n'];
  await expectSinglePass(() => {
    // Each note has about 200,000 characters; `repeat` rounds the fraction down.
    for (const one of notes) splitMemory(one.repeat(200_000 / one.length));
  });
});
