/*
 * Checks how a handover link is read from the address and taken out of it again.
 */
import { expect, test } from 'vitest';
import { parseHandoverLink, removeHandoverLink } from './layerEntry';

// A computer id with a slash voids the whole link, but a bad handover id is merely dropped.
test.each([
  ['?openScreen=c1&handover=h1', { computerId: 'c1', handoverId: 'h1' }],
  ['?openScreen=c1&handover=a/b', { computerId: 'c1', handoverId: undefined }],
  ['?openScreen=a/b', null],
  ['?handover=h1', null],
])('the link %s opens %j', (query, link) => expect(parseHandoverLink(query)).toEqual(link));

test('removes only the parameters of the link from the address', () => {
  const strip = (rest: string) => removeHandoverLink(`https://tolva.test${rest}`);
  expect(strip('/a?openScreen=c&x=1&handover=h#top')).toBe('/a?x=1#top');
  expect(strip('/?openScreen=c')).toBe('/');
});
