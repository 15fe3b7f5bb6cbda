/*
 * Feeds sequences of note reads through note and warn in the order a turn needs, and checks
 * whether the bot goes on, is told or is stopped.
 */
import { expect, test } from 'vitest';
import { Circles } from './circles';

const notes = (count: number) => Array.from({ length: count }, (_, index) => `note-${index}`);
const again = (paths: string[], times: number) => Array.from({ length: times }, () => paths).flat();

// With three notes, the fourth call is the first repeat, the fifth brings the warning and the
// eighth, five repeats in, throws.
test.each([
  ['reads many notes, and some of them once more', [...notes(40), ...notes(12)], 'goes on'],
  ['looks twice', again(['a'], 2), 'goes on'],
  ['looks three times', again(['a'], 3), 'is told'],
  ['looks on and on', again(['a'], 9), 'is stopped'],
  ['goes round three notes', again(['a', 'b', 'c'], 4), 'is stopped'],
])('a bot that %s', (_, paths, end) => {
  const circles = new Circles();
  let so = 'goes on';
  try {
    for (const path of paths) {
      circles.note({ id: path, name: 'memory_read', input: { path } }, path);
      if (circles.warn().length > 0) so = 'is told';
    }
  } catch {
    so = 'is stopped';
  }
  expect(so).toBe(end);
});
