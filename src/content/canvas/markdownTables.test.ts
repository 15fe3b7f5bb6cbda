/*
 * Checks that Markdown tables are recognized, written back in one standard form, measured and
 * converted to HTML. Most cases go through `read`, which drops the source text and keeps the
 * parsed cells.
 */
import { expect, it } from 'vitest';
import { isBigTable, parseMarkdownTables, tableToHtml, tableToMarkdown } from './markdownTables';

const read = (text: string) => parseMarkdownTables(text).map(({ table }) => table);

it('reads tables with escaped pipes, missing cells and no outer pipes', () => {
  // The short row stays at one cell instead of being padded. The last line of the input is no
  // table, because no separator line follows it.
  const table = { head: ['a', 'b|c'], rows: [['1', '2'], ['3']] };
  expect(read('text\n| a | b\\|c |\n| :--: | --- |\n| 1 | 2 |\n3|\n\n| no | table |')).toEqual([
    table,
  ]);
  expect(read('a | b\\|c\n--|--')).toEqual([{ ...table, rows: [] }]);
});

it.each([
  ['only one hyphen per column in the separator line', '| a | b |\n| - | - |\n| 1 | 2 |'],
  ['a table inside a code block', '```\n| a | b |\n| -- | -- |\n```'],
])('finds no table in text with %s', (_name, text) => {
  expect(read(text)).toEqual([]);
});

it('writes a table in a standard form that can be read back', () => {
  const [table] = read('|a|b\\|c|\n|:--:|--:|\n|  1|2  |');
  if (!table) throw new Error('no table');
  const written = tableToMarkdown(table);
  // Alignment colons and extra spaces are lost, but the pipe inside a cell stays escaped, or
  // reading it back would give three columns.
  expect(written).toBe('| a | b\\|c |\n| --- | --- |\n| 1 | 2 |');
  expect(read(written)).toEqual([table]);
});

it('treats a table as big from four rows or four columns', () => {
  const cells = (count: number) => Array.from({ length: count }, () => 'x');
  const table = (columns: number, rows: number) => ({
    head: cells(columns),
    rows: Array.from({ length: rows }, () => cells(columns)),
  });
  // Three by three lies just below both limits, and each other table crosses only one.
  expect([table(3, 3), table(4, 3), table(3, 4)].map(isBigTable)).toEqual([false, true, true]);
});

it('escapes HTML in the cells of a table', () => {
  expect(tableToHtml({ head: ['<b>'], rows: [] })).toContain('<th>&lt;b&gt;</th>');
});
