/*
 * Builds small Office archives in memory and compares the extracted text exactly. The XML holds
 * only the elements that the readers look at, plus some that they must skip.
 */
import { expect, test } from 'vitest';
import { writeZip } from '../../../../src/migration/testing/writeZip';
import { readOffice } from './readOffice';

const read = (parts: Record<string, string>) =>
  readOffice(writeZip(Object.entries(parts).map(([name, content]) => ({ name, content }))));

const line = (text: string) => `<w:p><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`;
const row = (...cells: string[]) =>
  `<w:tr>${cells.map((cell) => `<w:tc><w:tcPr/>${line(cell)}</w:tc>`).join('')}</w:tr>`;

test('reads the text, tables and footnotes of a Word document', async () => {
  // The tab stop in `w:pPr` lies outside a run and adds no tab, unlike the one after "Name".
  // Deleted text is in `w:delText`, not `w:t`, and "Box" appears once because `Fallback` is
  // skipped.
  const document = [
    line('Rent &amp; terms &#8364;'),
    '<w:p><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr><w:tabs><w:tab w:pos="9"/></w:tabs></w:pPr>',
    '<w:r><w:t>Name</w:t><w:tab/><w:t>Иван</w:t></w:r><w:del><w:r><w:delText>Old</w:delText></w:r></w:del></w:p>',
    `<w:tbl>${row('Room', 'm²')}${row('Kitchen', '12')}</w:tbl>`,
    `<mc:AlternateContent><mc:Choice>${line('Box')}</mc:Choice><mc:Fallback>${line('Box')}</mc:Fallback></mc:AlternateContent>`,
  ].join('\n');
  const text = await read({
    'word/document.xml': `<?xml version="1.0"?><w:document>${document}</w:document>`,
    'word/footnotes.xml': line('On working days.'),
  });
  expect(text).toBe(
    'Rent & terms €\n- Name\tИван\nRoom | m²\nKitchen | 12\nBox\n\nOn working days.',
  );
});

test('reads the sheets of an Excel file in their order, with formatted cells', async () => {
  // Cells count styles from 0 within `cellXfs`, so including the `xf` of `cellStyleXfs` would
  // shift each index by one. Style 2 is no date: its only letters are in quotes.
  const styles =
    '<numFmts><numFmt numFmtId="164" formatCode="0.0&quot; days&quot;"/><numFmt numFmtId="165" formatCode="dd.mm.yyyy"/></numFmts>' +
    '<cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf numFmtId="0"/><xf numFmtId="22"/><xf numFmtId="164"/><xf numFmtId="165"/></cellXfs>';
  // C1 follows A1, so one empty cell fills the gap. 46380.5625 is 20811 days after 1 January 1970,
  // and .5625 of a day is 13:30. The empty C9 is dropped from the end of its row.
  const cells = [
    '<x:row r="1"><x:c r="A1" t="s"><x:v>1</x:v></x:c><x:c r="C1" s="1"><x:v>46380.5625</x:v></x:c></x:row>',
    '<x:row r="2"><x:c r="A2" s="2"><x:v>3</x:v></x:c><x:c r="B2" s="3"><x:v>46380</x:v></x:c><x:c r="C2" t="b"><x:v>1</x:v></x:c></x:row>',
    '<x:row r="9"><x:c r="A9"><x:f>0.1+0.2</x:f><x:v>0.30000000000000004</x:v></x:c><x:c r="B9" t="inlineStr"><x:is><x:t>a\nb</x:t></x:is></x:c><x:c r="C9" s="1"/></x:row>',
  ];
  // The workbook lists `rId2` first, which decides the order. One target is absolute, the other
  // relative to `xl/`. Shared string 1 joins its runs to "Tea" without the pronunciation.
  const text = await read({
    'xl/workbook.xml':
      '<sheets><sheet name="Tea &amp; more" sheetId="7" r:id="rId2"/><sheet name="Empty" r:id="rId1"/></sheets>',
    'xl/_rels/workbook.xml.rels':
      '<Relationship Id="rId1" Target="/xl/worksheets/a.xml"/><Relationship Target="worksheets/b.xml" Id="rId2"/>',
    'xl/sharedStrings.xml':
      '<sst><si><t>No</t></si><si><r><t>Te</t></r><r><t>a</t></r><rPh><t>tii</t></rPh></si></sst>',
    'xl/styles.xml': styles,
    'xl/worksheets/a.xml': '<sheetData/>',
    'xl/worksheets/b.xml': `<x:sheetData>${cells.join('')}</x:sheetData>`,
  });
  expect(text).toBe(
    '[Sheet “Tea & more”]\nTea |  | 2026-12-24 13:30:00\n3 | 2026-12-24 | TRUE\n0.3 | a b',
  );
});

test('reads text in CDATA sections, and no attribute that contains a ">" as text', async () => {
  const document = '<w:p w:note="a > b"><w:r><w:t><![CDATA[1 < 2 & 3]]></w:t></w:r></w:p>';
  expect(await read({ 'word/document.xml': document })).toBe('1 < 2 & 3');
});

// The first archive lacks both main parts. The second has one, but its empty text also becomes
// null.
test.each([
  ['another kind of ZIP archive', { 'notes.txt': 'Hello' }],
  ['an empty Word document', { 'word/document.xml': '<w:p/>' }],
])('finds no text in %s', async (_, parts) => {
  expect(await read(parts)).toBeNull();
});
