import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ReadLinks } from './readLinks';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolva-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const read = (id: number, label: string) => ({
  address: `https://files.example/drop?id=${id}`,
  labels: [label],
  isScripted: false,
  isOwn: true,
});

test.each([
  ['its own name', [read(1, 'Delete Rent'), read(2, 'Delete Tea')], 1, 'Delete Rent'],
  ['no name of another one', [read(1, 'Delete Rent'), read(2, 'Delete Tea')], 3, undefined],
  ['the name that all have', [read(1, 'Delete'), read(2, 'Delete')], 3, 'Delete'],
])('the address of a link that deletes something gets %s', async (_, links, id, name) => {
  const readLinks = new ReadLinks(folder);
  await readLinks.add(links);
  // After a restart, it says the same.
  for (const one of [readLinks, new ReadLinks(folder)])
    expect(one.find(read(id, '').address)).toMatchObject({ link: { isScripted: false }, name });
});
