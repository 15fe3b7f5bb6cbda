import { expect, test } from 'vitest';
import { LoopGuard } from './loopGuard';

const notes = (count: number) => Array.from({ length: count }, (_, index) => `note-${index}`);
const repeat = (paths: string[], times: number) =>
  Array.from({ length: times }, () => paths).flat();

test.each([
  ['reads many notes, and some of them once more', [...notes(40), ...notes(12)], 'goes on'],
  ['looks twice', repeat(['a'], 2), 'goes on'],
  ['looks three times', repeat(['a'], 3), 'is told'],
  ['looks on and on', repeat(['a'], 9), 'is stopped'],
  ['goes round three notes', repeat(['a', 'b', 'c'], 4), 'is stopped'],
])('detects whether a bot is in a loop if it %s', (_, paths, end) => {
  const circles = new LoopGuard();
  let so = 'goes on';
  try {
    for (const path of paths) {
      circles.record({ id: path, name: 'memory_read', input: { path } }, path);
      if (circles.getWarnings().length > 0) so = 'is told';
    }
  } catch {
    so = 'is stopped';
  }
  expect(so).toBe(end);
});
