/*
 * Runs one small table through all three exporters, with cells holding a formula, quotes, markup
 * and a line break, and checks the CSV file name.
 */
import { expect, it } from 'vitest';
import { csvExportFileName, tableExportCsv, tableExportHtml, tableExportTsv } from './tableExport';

it('escapes cells when exporting a table as CSV, TSV and HTML', () => {
  const table = {
    head: ['a', 'b'],
    rows: [
      ['=1+1', 'x;"y"'],
      ['<i>\n', '3'],
    ],
  };
  expect(tableExportCsv(table)).toBe('a,b\r\n"\'=1+1","x;""y"""\r\n"<i>\n",3');
  expect(tableExportTsv(table)).toBe('a\tb\n=1+1\tx;"y"\n<i> \t3');
  expect(tableExportHtml(table)).toContain('<td>&lt;i&gt;<br></td>');
  // Months count from zero, so 2 becomes 03.
  expect(csvExportFileName(new Date(2026, 2, 5, 9, 7))).toBe('tolva-table-20260305-0907.csv');
});
