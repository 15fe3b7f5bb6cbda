/*
 * Parses short texts into columns and rows, through `parseTableFile` for delimited lines and JSON,
 * and through `parseMarkdownTable` for Markdown, and expects null where no table with a data row
 * is found.
 */
import { expect, it } from 'vitest';
import { expectSinglePass } from '../../../src/engine/testSpeed';
import { parseMarkdownTable, parseTableFile } from './parseTable';

// Names are compared without case: in `a,A 2,A,a,a 2`, the third finds `A 2` taken and becomes `A
// 3`, and the fourth continues from there with `a 4`.
it.each([
  [
    'a;b\n1,5;x\n2;"y;z"',
    ['a', 'b'],
    [
      [1.5, 'x'],
      [2, 'y;z'],
    ],
  ],
  [
    'sum,sum\n"€ 1,184.40",007\n742.5,1',
    ['sum', 'sum 2'],
    [
      [1184.4, '007'],
      [742.5, '1'],
    ],
  ],
  ['a,A 2,A,a,a 2\n1,2,3,4,5', ['a', 'A 2', 'A 3', 'a 4', 'a 2 2'], [[1, 2, 3, 4, 5]]],
  ['\uFEFFa\tb\tc\n1 184,40 €\t\t2026-01-02', ['a', 'b', 'c'], [[1184.4, null, '2026-01-02']]],
  [
    '[{"a":1,"b":true},{"c":{"d":1}}]',
    ['a', 'b', 'c'],
    [
      [1, 1, null],
      [null, null, '{"d":1}'],
    ],
  ],
])('parses columns and numbers from %j', (text, columns, rows) => {
  expect(parseTableFile(text)).toEqual({ columns, rows });
});

it.each(['', 'only a head', '{"a":1}', '[1]', '[{"a":'])('finds no table in %j', (text) => {
  expect(parseTableFile(text)).toBeNull();
});

it('reads the last Markdown table of a text', () => {
  const text =
    '| x |\n| --- |\n| 1 |\n\nThen:\n\n| Day | Loaves |\n| --- | ---: |\n| **Mo** | 84 |\n';
  expect(parseMarkdownTable(text)).toEqual({ columns: ['Day', 'Loaves'], rows: [['Mo', 84]] });
  expect(parseMarkdownTable('a | b')).toBeNull();
});

it('names thousands of equal columns quickly', async () => {
  // Without the remembered number per header, the last column would try 100,000 names, and all
  // columns together about five billion.
  const text = `${'|a'.repeat(100_000)}|\n|-|\n|1|`;
  await expectSinglePass(() => expect(parseMarkdownTable(text)?.columns.at(-1)).toBe('a 100000'));
});
