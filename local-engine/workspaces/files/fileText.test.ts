/*
 * Moves a fake clock through failed and successful readings of one PDF. Failures are kept per file
 * id in the module under test, so the steps depend on each other and must stay in this order.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Workspace } from '../../context';
import { readerPath } from '../../testReader';
import type { StoredFile } from './files';
import { findReadingProblem, readFileText } from './fileText';
import { createTestPdf } from './testPdf';

const folder = mkdtempSync(join(tmpdir(), 'tolva-texts-'));
afterAll(() => rmSync(folder, { recursive: true }));

const endedReader = join(folder, 'ended.mjs');
writeFileSync(endedReader, "process.kill(process.pid, 'SIGKILL')");

test('after its reader process was killed, a file is read again with growing delays', async () => {
  const file = { id: 'letter.pdf', name: 'letter.pdf', mime: 'application/pdf' } as StoredFile;
  // The clock passed to `readFileText` reads this variable, so each call sets the time first.
  let minutes = 0;
  const readAt = async (minute: number, reader: string) => {
    minutes = minute;
    const text = await readFileText(
      {
        files: { pathOf: (id: string) => join(folder, id) },
        settings: { readerPath: reader },
        clock: { now: () => minutes * 60_000 },
      } as Workspace,
      file,
    );
    return [text, findReadingProblem(file) === 'slow'];
  };
  const text = '[Page 1]\nDear Anna';

  // The file does not exist yet. That error is no `UnreadableError`, so it starts no delay.
  expect(await readAt(0, readerPath)).toEqual([null, false]);
  writeFileSync(join(folder, file.id), createTestPdf('Dear Anna'));
  expect(await readAt(0, endedReader)).toEqual([null, true]);
  expect(await readAt(0.5, readerPath)).toEqual([null, true]);
  // The first delay ends at exactly minute 1. This second failure multiplies it by five, so minute
  // 5 is refused even with a working reader and minute 6 is not.
  expect(await readAt(1, endedReader)).toEqual([null, true]);
  expect(await readAt(5, readerPath)).toEqual([null, true]);
  expect(await readAt(6, readerPath)).toEqual([text, false]);
});
