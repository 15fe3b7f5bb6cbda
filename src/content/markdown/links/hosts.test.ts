/*
 * Checks the monogram of a host and the readable path of an address.
 */
import { expect, it } from 'vitest';
import { hostMonogram, urlDisplayPath } from './hosts';

it('uses the first letter of the host without "www" as its monogram', () => {
  expect(hostMonogram('www.1a.example').letter).toBe('1');
  expect(hostMonogram('ёлка.example').letter).toBe('Ё');
  expect(hostMonogram('www.a.example')).toEqual(hostMonogram('a.example'));
});

// The fragment is dropped. The incomplete escape in the last case makes decoding throw, so that
// path stays encoded.
it.each([
  ['https://a.example/', ''],
  ['https://a.example/%D0%B0?b=1#c', '/а?b=1'],
  ['https://a.example/%E0%A4%A', '/%E0%A4%A'],
])('shows the path of %s as %j', (address, path) => {
  expect(urlDisplayPath(address)).toBe(path);
});
