/*
 * Checks the splitter in two ways: fixed texts with the exact blocks they must give, and mixtures
 * of typical pieces whose blocks, parsed one by one, must add up to the tree of the whole text.
 * The second way reaches neighbours that the table does not list.
 */
import { expect, it } from 'vitest';
import { parseMarkdown } from '../parse/parseMarkdown';
import { splitStreamingBlocks } from './splitStreamingBlocks';

/**
 * A block parsed alone counts its places from its own start, so they differ from those in the
 * whole text. JSON.stringify leaves out a key whose value becomes undefined.
 */
const withoutPlaces = (tree: unknown) =>
  JSON.parse(JSON.stringify(tree, (key, value) => (key === 'position' ? undefined : value)));

it.each([
  ['a\n\n- b\n- c\n\nd', ['a', '- b\n- c', 'd']],
  ['- b\n\n- c\n\n  d\n\ne', ['- b\n\n- c\n\n  d', 'e']],
  ['text\n```js\na\n\n  b\n```\nmore', ['text', '```js\na\n\n  b\n```', 'more']],
  ['````md\n```js\n```\n\nx\n````\ny', ['````md\n```js\n```\n\nx\n````', 'y']],
  ['1. a\n```\nb\n```\n2. c', ['1. a', '```\nb\n```', '2. c']],
  ['1. a\n\n   ```\n   b\n\n   c\n   ```\n\nd', ['1. a\n\n   ```\n   b\n\n   c\n   ```', 'd']],
  ['$$\na\n\nb\n$$\n\nc', ['$$\na\n\nb\n$$', 'c']],
  ['    a\n\n    b\n\nc', ['    a\n\n    b', 'c']],
  ['a\n[^1]: b\n\n    c\n\n- d', ['a', '[^1]: b\n\n    c', '- d']],
  ['```\nstill open\n\nx', ['```\nstill open\n\nx']],
  ['\n\n', []],
])('splits %j into blocks', (text, blocks) => {
  expect(splitStreamingBlocks(text)).toEqual(blocks);
});

/** Typical parts of answers. The tests combine them in a reproducible pseudo-random order. */
const pieces = [
  'A paragraph with **bold** and `code`.',
  'Two lines\nof one paragraph.',
  '# Heading\nand text below it',
  '## Heading',
  '- one\n- two\n  - three\n- four',
  '- one\n\n- two\n\n  with a paragraph\n\n- three',
  '1. first\n2. second\n\n   ```sh\n   npm test\n\n   npm start\n   ```\n3. third',
  'Intro:\n- item\n- item',
  '* star\n* star',
  '> quote\n> more\n\n> other quote',
  '```js\nconst a = 1;\n\nconst b = 2;\n```',
  '~~~\n```\n~~~',
  '| a | b |\n|---|---|\n| 1 | 2 |',
  'Table:\n| a | b |\n|---|---|\n| 1 | 2 |',
  '    indented\n\n    code',
  '---',
  '***',
  'Setext\n===',
  'line  \nbreak\\\nbreak',
  '- [ ] task\n- [x] done',
  '- item\n\n      code in the item',
];

it('parses the separate blocks to the same tree as the whole text', () => {
  // The fixed seed gives the same texts on every run, so a failure can be repeated. It must not be
  // 0, or every draw would be 0.
  let seed = 7;
  const draw = (below: number) => {
    // The product stays below 2^53, so it is exact. First draw: 7 * 48271 = 337897, and 337897 %
    // 21 = 7 picks the piece with "Intro:".
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  for (let round = 0; round < 100; round++) {
    const text = Array.from({ length: 6 }, () => pieces[draw(pieces.length)]).join('\n\n');
    const inPieces = splitStreamingBlocks(text).flatMap((block) => parseMarkdown(block).children);
    // The text is passed as the message, so that a failure shows which mixture broke.
    expect(withoutPlaces(inPieces), text).toEqual(withoutPlaces(parseMarkdown(text).children));
  }
});
