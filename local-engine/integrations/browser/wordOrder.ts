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

/**
 * Whether parts begin with the first run and end with the last one, and the others stand between them in
 * this order. Only between the runs there may be more.
 */
export function holdsRuns<Part>(
  parts: Part[],
  runs: Part[][],
  isSame: (part: Part, other: Part, index: number) => boolean,
): boolean {
  let start = 0;
  return runs.every((run, at) => {
    const last = parts.length - run.length;
    const isThere = (from: number) =>
      run.every((part, index) => isSame(part, parts[from + index] as Part, from + index));
    let from = at > 0 && at === runs.length - 1 ? Math.max(start, last) : start;
    while (at > 0 && from < last && !isThere(from)) from += 1;
    start = from + run.length;
    return from <= last && (runs.length > 1 || from === last) && isThere(from);
  });
}

/** Whether other words stand where these were. That some have only come or gone does not matter. */
export const isReplaced = (before: string[], now: string[]): boolean =>
  !holdsAll(now, before) && !holdsAll(before, now);
