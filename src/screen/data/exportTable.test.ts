/*
 * Pins down the export formats with exact strings: which cells get quotes or a leading apostrophe,
 * how short rows are filled and how titles become file names.
 */
import { expect, it } from 'vitest';
import { safeExportFileName, tableToCsv, tableToJson } from './exportTable';

/**
 * One name holds a comma and one repeats, so header quoting and key collisions both show.
 */
const columns = ['a', 'b, c', 'a'].map((name) => ({ name, type: '' }));

it('escapes formulas and quotes in the CSV export', () => {
  const rows = [
    ['=1+1', -5, null],
    [' @x', 'say "hi"', { n: [1] }],
    ['\tx', true],
  ];
  expect(tableToCsv({ columns, rows })).toBe(
    `a,"b, c",a\r\n'=1+1,-5,\r\n' @x,"say ""hi""","{""n"":[1]}"\r\n'\tx,true,\r\n`,
  );
});

it('exports one JSON record per row', () => {
  expect(JSON.parse(tableToJson({ columns, rows: [[1, '=x', 3], [1]] }))).toEqual([
    { a: 3, 'b, c': '=x' },
    { a: null, 'b, c': null },
  ]);
});

it.each([
  ['Продажи: май/июнь', 'Продажи_май_июнь.csv'],
  ['../.env', 'env.csv'],
  ['?!', 'data.csv'],
  ['x'.repeat(90), `${'x'.repeat(80)}.csv`],
])('builds a safe file name for the title %s', (title, name) => {
  expect(safeExportFileName(title, 'csv')).toBe(name);
});
