const isLetter = (code: number) => (code | 32) >= 97 && (code | 32) <= 122;
const isDigit = (code: number) => code >= 48 && code <= 57;

/** How far a run of characters of one kind goes, and how many tokens it is worth. */
function readRun(text: string, start: number): [end: number, tokens: number] {
  const code = text.charCodeAt(start);
  let end = start + 1;
  const go = (fits: (code: number) => boolean) => {
    while (end < text.length && fits(text.charCodeAt(end))) end += 1;
    return end - start;
  };
  // A word is mostly one piece; what changes between small and large letters is no word.
  if (isLetter(code)) {
    const isSmall = code >= 97;
    const length = go((next) => isLetter(next) && (next >= 97 || !isSmall));
    return [end, Math.ceil(length / 7)];
  }
  if (isDigit(code)) return [end, Math.max(0.5, go(isDigit) / 3)];
  if (code === 32) return [end, go((next) => next === 32) > 1 ? 1 : 0];
  if (code < 128) return [end, go((next) => next < 128 && next === code) > 8 ? 2 : 0.55];
  // Chinese, Japanese and Korean take a piece for each character, other alphabets one for three.
  return [end, code >= 0x2e80 ? 0.9 : 0.33];
}

/** How many tokens a text takes, as most models count. */
export function countTokens(text: string): number {
  let tokens = 0;
  for (let at = 0; at < text.length; ) {
    const [end, worth] = readRun(text, at);
    tokens += worth;
    at = end;
  }
  return Math.ceil(tokens);
}

/** The beginning of a text that takes at most so many tokens. */
export function cutToTokens(text: string, most: number): string {
  const size = countTokens(text);
  return size <= most ? text : text.slice(0, Math.floor((text.length * most) / size));
}
