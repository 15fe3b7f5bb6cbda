const letter = /[\p{L}\p{M}\p{N}_]/u;

/** What one, two or three presses at a place select in a text: nothing, the word, or all. */
export function selectionAt(text: string, at: number, presses: number): [from: number, to: number] {
  if (presses > 2) return [0, text.length];
  if (presses < 2) return [at, at];
  let [from, to] = [at, at];
  while (from > 0 && letter.test(text.charAt(from - 1))) from -= 1;
  while (to < text.length && letter.test(text.charAt(to))) to += 1;
  return [from, to];
}
