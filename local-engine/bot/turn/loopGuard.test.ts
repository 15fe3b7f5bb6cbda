/*
 * Feeds series of steps to one `LoopGuard` and asks for warnings after each, as a turn does
 * between requests. The worst outcome of a series counts, and a throw means that the bot was
 * stopped.
 */
import { expect, test } from 'vitest';
import { LoopGuard } from './loopGuard';

const notes = (count: number) => Array.from({ length: count }, (_, index) => `note-${index}`);
const repeat = (paths: string[], times: number) =>
  Array.from({ length: times }, () => paths).flat();

// Of 40 notes only the last 20 are remembered, so the first 12 count as new again. Three notes in
// turn give the second repeat at step 5, which warns, and the fifth at step 8, which stops.
test.each([
  ['reads many notes and some of them twice', [...notes(40), ...notes(12)], 'continues'],
  ['reads the same note twice', repeat(['a'], 2), 'continues'],
  ['reads the same note three times', repeat(['a'], 3), 'is warned'],
  ['reads the same note nine times', repeat(['a'], 9), 'is stopped'],
  ['reads the same three notes four times', repeat(['a', 'b', 'c'], 4), 'is stopped'],
])('detects whether a bot is in a loop if it %s', (_, paths, expected) => {
  const guard = new LoopGuard();
  let outcome = 'continues';
  try {
    for (const path of paths) {
      guard.record({ id: path, name: 'memory_read', input: { path } }, path);
      if (guard.getWarnings().length > 0) outcome = 'is warned';
    }
  } catch {
    outcome = 'is stopped';
  }
  expect(outcome).toBe(expected);
});
