/*
 * Checks how chart bars and table cells are read from normalised nodes, including incomplete rows
 * and columns.
 */
import { expect, it } from 'vitest';
import { readWidget } from './testWidget';
import { readChart, readTable } from './widgetData';

it('scales chart bars by their absolute values', () => {
  // The largest absolute value is 10, so 5 gives 50 percent. The last row has no value, counts as
  // 0 and gets the minimum height of 3.
  const data = [{ name: 'a', value: 5 }, { value: -10 }, 'no row'];
  const bars = readChart(readWidget({ type: 'chart', data }).root);
  expect(bars.map(({ category, height }) => [category, height])).toEqual([
    ['a', 50],
    ['2', 100],
    ['3', 3],
  ]);
});

// The empty column `{}` has no key and is dropped. In the last case the first row alone sets the
// columns, so `y` does not appear.
it.each([
  ['rows but no columns', { data: [['a', 'b']] }, { columns: [], rows: [[]] }],
  [
    'rows as lists in column order',
    { columns: ['x', { id: 'y', title: 'Why' }, {}], rows: [['a', 0]] },
    { columns: [{ key: 'x' }, { key: 'y', label: 'Why' }], rows: [['a', '0']] },
  ],
  [
    'rows as records, without columns',
    { data: [{ x: 1 }, { x: true, y: 2 }] },
    { columns: [{ key: 'x', label: 'x' }], rows: [['1'], ['true']] },
  ],
])('reads a table with %s', (_case, parts, expected) => {
  expect(readTable(readWidget({ type: 'table', ...parts }).root)).toMatchObject(expected);
});
