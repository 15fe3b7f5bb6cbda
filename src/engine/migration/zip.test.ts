/*
 * Checks how archives are read, from the directory to the decoded text, and how export times are
 * converted. writeZip builds the archives in memory and can declare false sizes and counts, so
 * limits are reached without large fixtures. Errors from the zip functions are matched by code,
 * those from openZip mostly by their readable message.
 */
import { expect, test } from 'vitest';
import { writeZip } from '../../migration/testing/writeZip';
import { ImportError, openZip } from './openZip';
import { parseExportTime } from './parseExportTime';
import {
  findEntryByName,
  findExportParts,
  readEntryText,
  readZipDirectory,
  readZipEntry,
  type ZipEntry,
} from './zip';

const MIB = 1024 * 1024;
const entryOf = (bytes: Uint8Array, index = 0) => readZipDirectory(bytes)[index] as ZipEntry;

test('reads compressed and stored files in archive order, without folders', async () => {
  const bytes = writeZip([
    { name: 'data/' },
    { name: 'data/conversations.json', content: '\uFEFF{"a":1}' },
    { name: 'Conversations.JSON', content: 'Привет', method: 0 },
  ]);
  const entries = readZipDirectory(bytes);
  expect(entries.map(({ name }) => name)).toEqual([
    'data/conversations.json',
    'Conversations.JSON',
  ]);
  // The byte order mark is gone because readEntryText uses a default TextDecoder, which drops it.
  expect(await readEntryText(bytes, entries[0] as ZipEntry)).toBe('{"a":1}');
  expect(await readEntryText(bytes, entries[1] as ZipEntry)).toBe('Привет');
  // Both names match without regard to case, and the shorter path wins.
  expect(findEntryByName(entries, 'conversations.json')?.name).toBe('Conversations.JSON');
});

test('finds the numbered parts of a split export in order', () => {
  const find = (...names: string[]) =>
    findExportParts(readZipDirectory(writeZip(names.map((name) => ({ name })))), 'chats').map(
      ({ name }) => name,
    );
  // "my-chats" fails because the name must follow a slash or the start. Part 2 precedes part 10,
  // which plain text order would reverse.
  expect(find('a/chats-10.json', 'a/chats-2.json', 'a/my-chats.json')).toEqual([
    'a/chats-2.json',
    'a/chats-10.json',
  ]);
  expect(find('chats-1.json', 'chats.json')).toEqual(['chats.json']);
});

test('opens an archive with a comment of up to 65,535 bytes, but not with a longer one', () => {
  const files = [{ name: 'a', content: 'x' }];
  // With 65,536 bytes the end record lies one byte before the earliest position that is searched.
  expect(readZipDirectory(writeZip(files, { comment: ' '.repeat(65535) }))).toHaveLength(1);
  expect(() => readZipDirectory(writeZip(files, { comment: ' '.repeat(65536) }))).toThrow(
    'not-a-zip',
  );
});

test.each([
  ['../key', 'unsafe-path'],
  ['a/../../key', 'unsafe-path'],
  ['/etc/passwd', 'unsafe-path'],
  ['C:/key', 'unsafe-path'],
  ['a\\b', 'unsafe-path'],
  ['a//b', 'unsafe-path'],
  ['./a', 'unsafe-path'],
  ['a/..', 'unsafe-path'],
])('rejects the file name %s', (name, code) => {
  expect(() => readZipDirectory(writeZip([{ name }]))).toThrow(code);
});

test('limits the declared and the actual size of an archive', async () => {
  const claim = (...sizes: number[]) =>
    writeZip(sizes.map((size, index) => ({ name: `${index}`, claims: size * MIB })));
  // Each size is below 128 MiB, but the declared sum of 140 MiB is not.
  expect(() => readZipDirectory(claim(100, 40))).toThrow('archive-too-large');
  // The count is checked before any directory entry is read, so an archive without entries is
  // enough here.
  expect(() => readZipDirectory(writeZip([], { count: 2001 }))).toThrow('too-many-files');

  const content = new Uint8Array(80 * MIB);
  const bomb = writeZip([
    { name: 'a', content, claims: 10 },
    { name: 'b', content, claims: 10 },
  ]);
  // Reading "a" twice succeeds because an entry's own earlier output isn't counted again. "b" then
  // has 128 - 80 = 48 MiB left and fails, although both entries declare just 10 bytes.
  expect(await readZipEntry(bomb, entryOf(bomb))).toHaveLength(80 * MIB);
  expect(await readZipEntry(bomb, entryOf(bomb))).toHaveLength(80 * MIB);
  await expect(readZipEntry(bomb, entryOf(bomb, 1))).rejects.toThrow('archive-too-large');
});

test('reports a specific error for an invalid, damaged or unsafe archive', async () => {
  // These bytes begin like a zip archive but are too few for the 22-byte end record.
  const damaged = new Uint8Array([0x50, 0x4b, 3, 4, 0, 0, 0, 0, 0, 0]);
  expect(() => openZip(new TextEncoder().encode('{"a": 1}'))).toThrow(/isn't an archive file/);
  expect(() => openZip(damaged)).toThrow(/looks damaged/);
  expect(() => openZip(writeZip([{ name: '../x' }]))).toThrow(/pointing outside/);
  const zip = openZip(
    writeZip([
      { name: 'a/users.json', content: '{"' },
      { name: 'b', method: 12 },
    ]),
  );
  await expect(zip.json(zip.entries[0])).rejects.toThrow(/Couldn't read users.json/);
  await expect(zip.json(zip.entries[1], 'the chats')).rejects.toThrow(ImportError);
  expect(await zip.json(undefined)).toBeUndefined();
});

// Numbers may be seconds, milliseconds, microseconds or nanoseconds, also as text, and all become
// milliseconds. Values without a usable time give 0, even the year 200000, which a JavaScript Date
// could still hold.
test.each([
  [1_700_000_000, 1_700_000_000_000],
  ['1700000000', 1_700_000_000_000],
  [1_700_000_000_000, 1_700_000_000_000],
  [1_700_000_000.5, 1_700_000_000_500],
  [1_700_000_000_000_000, 1_700_000_000_000],
  ['1700000000000000000', 1_700_000_000_000],
  ['2023-11-14T22:13:20Z', 1_700_000_000_000],
  [{ $date: { $numberLong: '1700000000000' } }, 1_700_000_000_000],
  ['yesterday', 0],
  ['+200000-01-01T00:00:00Z', 0],
  [1e300, 0],
  [true, 0],
  [null, 0],
  [Number.POSITIVE_INFINITY, 0],
])('parses the time %j', (value, expected) => {
  expect(parseExportTime(value)).toBe(expected);
});
