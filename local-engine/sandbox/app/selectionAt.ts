const lettersBefore = /[\p{L}\p{M}\p{N}_]*$/u;
const lettersAfter = /^[\p{L}\p{M}\p{N}_]*/u;

/** What one, two or three presses at a place select in a text: nothing, the word, or all. */
export function selectionAt(text: string, at: number, presses: number): [from: number, to: number] {
  if (presses > 2) return [0, text.length];
  if (presses < 2) return [at, at];
  const before = lettersBefore.exec(text.slice(0, at))?.[0].length ?? 0;
  const after = lettersAfter.exec(text.slice(at))?.[0].length ?? 0;
  return [at - before, at + after];
}
