const isLowercase = (code: number) => code >= 97 && code <= 122;
const isUppercase = (code: number) => code >= 65 && code <= 90;
const isDigit = (code: number) => code >= 48 && code <= 57;
const isLineBreak = (code: number) => code === 10 || code === 13 || code === 9;
const isPunctuation = (code: number) =>
  code > 32 && code < 127 && !isLowercase(code) && !isUppercase(code) && !isDigit(code);

function findEnd(
  text: string,
  start: number,
  fits: (code: number) => boolean,
  limit = text.length,
) {
  let end = start;
  while (end < limit && fits(text.charCodeAt(end))) end += 1;
  return end;
}

/**
 * Characters that are often repeated to draw lines. Tokenizers encode long runs of them as a
 * single token.
 */
const LINE_CHARACTERS = '-=*#_ ';

/** Returns the end of a run of similar characters and its number of tokens. */
function measureRun(text: string, start: number): [end: number, tokens: number] {
  const code = text.charCodeAt(start);
  // Chinese, Japanese and Korean take about one token per character, other alphabets one for
  // three characters.
  if (code > 127) {
    const isPair = (text.codePointAt(start) ?? 0) > 0xffff;
    return isPair ? [start + 2, 1.5] : [start + 1, code >= 0x2e80 ? 0.9 : 0.33];
  }
  const same = findEnd(text, start + 1, (next) => next === code);
  if (same - start > 8 && !isDigit(code)) {
    return [same, 1 + (same - start) / (LINE_CHARACTERS.includes(text.charAt(start)) ? 64 : 10)];
  }
  // Most words are a single token, with or without a capital letter.
  if (isLowercase(code) || isUppercase(code)) {
    const end = findEnd(text, findEnd(text, start, isUppercase), isLowercase);
    return [end, 1 + Math.max(0, end - start - 5) / 10];
  }
  if (isDigit(code)) {
    const end = findEnd(text, start, isDigit);
    return [end, Math.ceil((end - start) / 3)];
  }
  // A single space belongs to the token of the next word.
  if (code === 32) return [same, same - start > 1 ? 0.5 : 0];
  if (isLineBreak(code)) return [findEnd(text, start, isLineBreak), 0.5];
  // Up to four punctuation characters form a token. The next ones are measured separately,
  // because they may be a long run that draws a line.
  const end = findEnd(text, start + 1, isPunctuation, Math.min(start + 4, text.length));
  return [end, 0.9 + (end - start - 1) * 0.3];
}

/** Estimates the number of tokens in a text, as most models count them. */
export function countTokens(text: string): number {
  let tokens = 0;
  for (let at = 0; at < text.length; ) {
    const [end, worth] = measureRun(text, at);
    tokens += worth;
    at = end;
  }
  return Math.ceil(tokens);
}

/** Returns the end of a text that takes at most `maxTokens` tokens. */
export function takeLastTokens(text: string, maxTokens: number): string {
  let start = Math.max(0, text.length - Math.floor(maxTokens * 4));
  while (countTokens(text.slice(start)) > maxTokens) start += Math.ceil((text.length - start) / 8);
  // Removes the second half of a surrogate pair that was cut.
  return text.slice(start).replace(/^[\uDC00-\uDFFF]/, '');
}

/** Returns the beginning of a text that takes at most `maxTokens` tokens. */
export function takeFirstTokens(text: string, maxTokens: number): string {
  let tokensLeft = maxTokens;
  for (let at = 0; at < text.length; ) {
    const [end, worth] = measureRun(text, at);
    // Subtracting one character keeps surrogate pairs whole.
    if (worth > tokensLeft)
      return text.slice(0, at + Math.floor(((end - at - 1) * tokensLeft) / worth));
    tokensLeft -= worth;
    at = end;
  }
  return text;
}
