/** Whether all expected words stand in a text, in the same order. It may have more. */
export function holdsAll(
  words: string[],
  expected: string[],
  isSame = (word: string, other: string, _index: number) => word === other,
): boolean {
  let index = 0;
  return expected.every((word) => {
    while (index < words.length && !isSame(word, words[index] ?? '', index)) index += 1;
    index += 1;
    return index <= words.length;
  });
}

/** Whether other words stand where these were. That some have only come or gone does not matter. */
export const isReplaced = (before: string[], now: string[]): boolean =>
  !holdsAll(now, before) && !holdsAll(before, now);
