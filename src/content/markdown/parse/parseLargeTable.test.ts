/*
 * Compares the block parser with the plain Markdown parser: a long table must give the same nodes
 * as a short one, and a long text with pipes must stay a paragraph.
 */
import { expect, test } from 'vitest';
import { parseBlock } from './parseBlock';
import { parseMarkdown } from './parseMarkdown';

const rows = (count: number, line: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => line(at)).join('\n');
const head = '| City | People | Note |\n|:---|---:|---|';

/** Removes the source positions, which rendering does not need. */
const removePositions = (value: unknown) =>
  JSON.parse(JSON.stringify(value, (key, part) => (key === 'position' ? undefined : part)));

test('parses a table of 600 rows like the Markdown parser parses a short one', () => {
  const line = (at: number) => `| City ${at} | ${at} | a **b** \\| [c](https://d.example/${at}) |`;
  const few = parseMarkdown(`${head}\n${rows(3, line)}`).children[0];
  const many = parseBlock(`${head}\n${rows(3, line)}\n${rows(600, line)}`)?.children[0];
  // The 604 rows are the heading plus 3 and 600 body rows; the rule line gives no row.
  expect(many?.type === 'table' && many.children).toHaveLength(604);
  // The heading and the first three rows have the same source in both tables, so these four can be
  // compared.
  const first = many?.type === 'table' ? { ...many, children: many.children.slice(0, 4) } : many;
  expect(removePositions(first)).toEqual(removePositions(few));
});

test('parses a long text that is not a table as a paragraph', () => {
  // No rule line follows the first line, so the pipes do not make a table.
  const text = parseBlock(rows(200, (at) => `a | b ${at}`));
  expect(text?.children[0]?.type).toBe('paragraph');
});
