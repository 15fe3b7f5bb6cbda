/*
 * Simulates a server that rejects any request holding a bad file, and checks that `RefusedFiles`
 * ends up remembering those files and no others. What it learns passes from one answer to the next
 * through `limits` alone.
 */
import { expect, test } from 'vitest';
import type { LearnedLimits } from './learnedLimits';
import { RefusedFiles } from './refusedFiles';

const names = (count: number) => Array.from({ length: count }, (_, index) => `file ${index}`);

/** Sends requests until one is accepted. Returns how many were rejected, and the accepted files. */
function answer(limits: LearnedLimits, newestFirst: string[], bad: string[]) {
  const refused = new RefusedFiles(limits, () => 0);
  for (let rejected = 0; ; rejected += 1) {
    const sent = newestFirst.filter((id) => !refused.list().has(id));
    if (!sent.some((id) => bad.includes(id))) {
      refused.learnFromResponse();
      return { rejected, sent };
    }
    if (!refused.tryWithoutOthers(sent)) throw new Error('Nothing is left to try.');
  }
}

// The last column is how many answers it takes to learn. With files 2 and 5 of six, the first
// answer succeeds without 2 to 5 and leaves four suspects, the second proves file 2, the third
// file 5.
test.each([
  ['the only file', 1, [0], 1],
  ['one of three new files', 3, [1], 1],
  ['both files', 2, [0, 1], 1],
  ['two of six files', 6, [2, 5], 3],
  ['the oldest of 20 files', 20, [19], 4],
  ['every second of ten files', 10, [0, 2, 4, 6, 8], 6],
])('remembers exactly the refused files: %s', (_, count, places, answers) => {
  const files = names(count);
  const bad = places.map((place) => `file ${place}`);
  let limits: LearnedLimits = { scale: 1 };
  for (let done = 0; done < answers; done += 1) {
    expect(answer(limits, files, bad).rejected).toBeLessThan(12);
    limits = structuredClone(limits);
  }
  expect(limits.files?.toSorted()).toEqual(bad.toSorted());
  const good = files.filter((id) => !bad.includes(id));
  expect(answer(limits, files, bad)).toEqual({ rejected: 0, sent: good });
});

test('the answer lacks only the refused one of several new files', () => {
  const limits = { scale: 1 };
  // Files 0, 1 and 2 are left out singly in turn, so the good ones stay in.
  expect(answer(limits, names(4), ['file 2']).sent).toEqual(['file 0', 'file 1', 'file 3']);
});
