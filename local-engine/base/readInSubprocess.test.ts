/*
 * Starts real reader processes on a small file that unpacks to a huge text, and checks that
 * running out of memory or time rejects only the reading concerned. Readings of the same account
 * share a queue, so these tests also show that a failed one lets the next run.
 */
import { expect, test } from 'vitest';
import { writeZip } from '../../src/migration/testing/writeZip';
import { readerPath } from '../testReader';
import { readInSubprocess, UnreadableError } from './readInSubprocess';

/** A workbook of at most 70 KB in which all cells refer to the same long text. */
function createWorkbook(cells = 500_000): Uint8Array {
  // With the default, 500,000 cells each refer to 30,000 letters, which makes about 15 billion
  // characters of text.
  const parts = {
    'xl/workbook.xml': '<sheets><sheet name="A" r:id="r1"/></sheets>',
    'xl/_rels/workbook.xml.rels': '<Relationship Id="r1" Target="worksheets/a.xml"/>',
    'xl/sharedStrings.xml': `<sst><si><t>a  ${'a'.repeat(30_000)}</t></si></sst>`,
    'xl/worksheets/a.xml': '<row><c t="s"><v>0</v></c></row>'.repeat(cells),
  };
  return writeZip(Object.entries(parts).map(([name, content]) => ({ name, content })));
}

test('a file that exhausts the memory ends only its own reader process', async () => {
  const hugeWorkbook = readInSubprocess(readerPath, {
    as: 'office',
    accountId: 'a',
    content: createWorkbook(),
  });
  // Requested before the first reading is awaited, so both are pending together.
  const usual = readInSubprocess(readerPath, {
    as: 'office',
    accountId: 'a',
    content: createWorkbook(1),
  });
  await expect(hugeWorkbook).rejects.toThrow(UnreadableError);
  expect(await usual).toContain('aaa');
});

test('a reader that takes too long is stopped, and the next one starts', async () => {
  const content = createWorkbook();
  const readings = [1, 2, 3, 4, 5].map(() =>
    readInSubprocess(readerPath, { as: 'office', accountId: 'a', content, within: 300 }),
  );
  // Waits for all five, since one that never got its turn would leave this pending until the test
  // times out.
  const ends = await Promise.allSettled(readings);
  expect(ends.map(({ status }) => status)).toEqual(readings.map(() => 'rejected'));
});
