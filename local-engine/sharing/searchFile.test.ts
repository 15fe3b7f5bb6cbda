import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { writeZip } from '../../src/migration/testing/writeZip';
import { createMask } from '../base/createMask';
import { holdsSecrets, isPrivateFile } from './searchFile';

const MB = 1024 * 1024;
const token = 'ghp_a1b2c3d4e5f6a1b2c3d4e5f6a1b2c3d4e5f6';
const types = { name: '[Content_Types].xml', content: '<Types/>' };

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolva-search-'));
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const cells = (...texts: string[]) => texts.map((text) => `<si><t>${text}</t></si>`).join('');
const paragraph = (...runs: string[]) =>
  `<w:p>${runs.map((run) => `<w:r><w:t>${run}</w:t></w:r>`).join('')}</w:p>`;
const odsCells = (...texts: string[]) =>
  texts.map((text) => `<table:table-cell><text:p>${text}</text:p></table:table-cell>`).join('');

test.each([
  ['a Word file with a token in two pieces', paragraph('Use ', 'ghp_', token.slice(4)), true],
  ['a letter', paragraph('Dear Ann, you get a new password for the shop.'), false],
  ['a workbook with saved passwords', cells('name', 'url', 'username', 'password', 'Shop'), true],
  ['a workbook with prices', cells('name', 'price', 'Tea', '4.50'), false],
  ['a table with saved passwords', odsCells('url', 'username', 'password', 'a.example'), true],
  // Other archives stay as they are.
  ['an archive', token, false],
])('the texts of %s are searched', async (what, text, isClosed) => {
  const part = { name: 'xl/sharedStrings.xml', content: `<?xml version="1.0"?>\n<a>${text}</a>` };
  const archive = writeZip(what === 'an archive' ? [part] : [types, part]);
  expect(await isPrivateFile(archive)).toBe(isClosed);
  const path = join(folder, 'file');
  writeFileSync(path, archive);
  expect(await isPrivateFile(path)).toBe(isClosed);
});

test('a file that would take too long to search is closed', async () => {
  const path = join(folder, 'large.txt');
  writeFileSync(path, '');
  truncateSync(path, 51 * MB);
  await expect(isPrivateFile(path)).rejects.toThrow('more than 50 MB');
});

const line = 'Ann bought 2 pounds of tea.\n';
const fill = (length: number) => line.repeat(Math.ceil(length / line.length)).slice(0, length);

test.each([
  ['far down', `${fill(3 * MB)} ${token}`, true],
  ['where two parts meet', `${fill(MB - 20)} ${token}${fill(MB)}`, true],
  ['in Base64 far down', Buffer.from(`${fill(3 * MB)} ${token}`).toString('base64'), true],
  ['nowhere', fill(3 * MB), false],
  // What begins a part does not begin the file.
  [
    'nowhere, but with a heading far down',
    `${fill(MB - 64 * 1024)}url,password,${fill(MB)}`,
    false,
  ],
])('finds a key %s', async (_, text, isClosed) => {
  const path = join(folder, 'long.txt');
  writeFileSync(path, text);
  expect(await holdsSecrets({ path, isFolder: false })).toBe(isClosed);
});

test.each<[what: string, secret: string, encoding: BufferEncoding]>([
  ['with characters of several bytes, in each part', 'сезам-4711', 'utf8'],
  ['in a text from Windows', 'sesame-4711', 'utf16le'],
])('finds a password %s', async (_, secret, encoding) => {
  const tea = 'чай\n'.repeat(200_000);
  for (const beginning of ['', 'a'])
    expect(
      await isPrivateFile(
        Buffer.from(`${beginning}${tea}${secret}\n${tea}`, encoding),
        createMask([secret]),
      ),
    ).toBe(true);
});
