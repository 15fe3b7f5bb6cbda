/** Whether all expected words or texts stand there, in the same order. There may be more. */
export function holdsAll<Part>(
  parts: Part[],
  expected: Part[],
  isSame = (part: Part, other: Part, _index: number) => part === other,
): boolean {
  let index = 0;
  return expected.every((part) => {
    while (index < parts.length && !isSame(part, parts[index] as Part, index)) index += 1;
    index += 1;
    return index <= parts.length;
  });
}

/** Whether other words stand where these were. That some have only come or gone does not matter. */
export const isReplaced = (before: string[], now: string[]): boolean =>
  !holdsAll(now, before) && !holdsAll(before, now);
