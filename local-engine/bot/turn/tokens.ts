const isSmall = (code: number) => code >= 97 && code <= 122;
const isLarge = (code: number) => code >= 65 && code <= 90;
const isDigit = (code: number) => code >= 48 && code <= 57;
const isBreak = (code: number) => code === 10 || code === 13 || code === 9;
const isSign = (code: number) =>
  code > 32 && code < 127 && !isSmall(code) && !isLarge(code) && !isDigit(code);

function endOf(text: string, start: number, fits: (code: number) => boolean, most = text.length) {
  let end = start;
  while (end < most && fits(text.charCodeAt(end))) end += 1;
  return end;
}

/** Of these, lines are drawn, and makers know long pieces of them. */
const RULERS = '-=*#_ ';

/** How far a run of characters of one kind goes, and how many tokens it is worth. */
function readRun(text: string, start: number): [end: number, tokens: number] {
  const code = text.charCodeAt(start);
  // Chinese, Japanese and Korean take a piece for each character, other alphabets one for three.
  if (code > 127) {
    const isPair = (text.codePointAt(start) ?? 0) > 0xffff;
    return isPair ? [start + 2, 1.5] : [start + 1, code >= 0x2e80 ? 0.9 : 0.33];
  }
  const same = endOf(text, start + 1, (next) => next === code);
  if (same - start > 8 && !isDigit(code)) {
    return [same, 1 + (same - start) / (RULERS.includes(text.charAt(start)) ? 64 : 10)];
  }
  // A word is mostly one piece, whether or not it begins with a capital letter.
  if (isSmall(code) || isLarge(code)) {
    const end = endOf(text, endOf(text, start, isLarge), isSmall);
    return [end, 1 + Math.max(0, end - start - 5) / 10];
  }
  if (isDigit(code)) {
    const end = endOf(text, start, isDigit);
    return [end, Math.ceil((end - start) / 3)];
  }
  // A blank belongs to the word behind it.
  if (code === 32) return [same, same - start > 1 ? 0.5 : 0];
  if (isBreak(code)) return [endOf(text, start, isBreak), 0.5];
  // A few signs stand together in one piece. Behind them a line may be drawn.
  const end = endOf(text, start + 1, isSign, Math.min(start + 4, text.length));
  return [end, 0.9 + (end - start - 1) * 0.3];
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

/** The end of a text that takes at most so many tokens. */
export function endWithin(text: string, most: number): string {
  let start = Math.max(0, text.length - Math.floor(most * 4));
  while (countTokens(text.slice(start)) > most) start += Math.ceil((text.length - start) / 8);
  // No character is cut in half.
  return text.slice(start).replace(/^[\uDC00-\uDFFF]/, '');
}

/** The beginning of a text that takes at most so many tokens. */
export function cutToTokens(text: string, most: number): string {
  let room = most;
  for (let at = 0; at < text.length; ) {
    const [end, worth] = readRun(text, at);
    // No character is cut in half.
    if (worth > room) return text.slice(0, at + Math.floor(((end - at - 1) * room) / worth));
    room -= worth;
    at = end;
  }
  return text;
}
