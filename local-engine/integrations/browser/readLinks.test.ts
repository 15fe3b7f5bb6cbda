/*
 * Gives `ReadLinks` two links of the same shape and checks which name `find` returns for an
 * address that was added and for one that was not.
 */
import { expect, test } from 'vitest';
import { ReadLinks } from './readLinks';

const read = (id: number, label: string) => ({
  address: `https://files.example/drop?id=${id}`,
  labels: [label],
  isScripted: false,
  isOwn: true,
});

// Id 3 was not added, so it matches both links by shape, each with `id=0`.
test.each([
  ['its own name', [read(1, 'Delete Rent'), read(2, 'Delete Tea')], 1, 'Delete Rent'],
  ['no name of another one', [read(1, 'Delete Rent'), read(2, 'Delete Tea')], 3, undefined],
  ['the name that all have', [read(1, 'Delete'), read(2, 'Delete')], 3, 'Delete'],
])('the address of a link that deletes something gets %s', async (_, links, id, name) => {
  const readLinks = new ReadLinks();
  await readLinks.add(links);
  expect(readLinks.find(read(id, '').address)).toMatchObject({ link: { isScripted: false }, name });
});
