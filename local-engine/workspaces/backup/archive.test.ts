/*
 * Checks how `readArchive` treats the size that an entry claims for itself. `readEntry` encrypts
 * one hand-made entry and returns the error code together with the files on the disk, which tells
 * a refusal before the first write from a failure after it.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { readArchive, writeEncrypted } from './archive';

const password = 'a long enough password';
const folder = mkdtempSync(join(tmpdir(), 'tolva-archive-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** Reads an archive with one short file that claims this size. Returns the files it has written. */
async function readEntry(size: unknown, signal?: AbortSignal) {
  const into = mkdtempSync(join(folder, 'into-'));
  const path = `${into}.tolva`;
  // The size is inserted as raw JSON, so '"abc"' arrives as a string and null as null.
  await writeEncrypted(path, password, [Buffer.from(`{"name":"key","size":${size}}\nabc`)]);
  const error = await readArchive(path, password, into, signal).catch((reason) => reason);
  return { code: error?.code, files: readdirSync(into) };
}

const MB = 1024 * 1024;

// 700 MB exceeds the fixed allowance of 512 MB, to which so short an archive adds little.
test.each([-5, 0.5, '"abc"', null, 9e15, 700 * MB])(
  'refuses a short archive with a file of the size %s before it writes anything',
  async (size) => {
    expect(await readEntry(size)).toEqual({ code: 'damaged_backup', files: [] });
  },
);

test('accepts the largest file that people can store, however small its archive is', async () => {
  // Only the files are compared here: the claim is accepted and the file created, but just 3 bytes
  // follow.
  expect((await readEntry(250 * MB)).files).toEqual(['key']);
  expect(await readEntry(3)).toEqual({ code: undefined, files: ['key'] });
});

test('stops unpacking when the person has left', async () => {
  expect(await readEntry(3, AbortSignal.abort())).toEqual({ code: 'damaged_backup', files: [] });
});
