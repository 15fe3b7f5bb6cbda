import { SECRET_MASK } from '../../../src/engine/maskUrlSecrets';

/**
 * Cuts a value into short pieces, because the pattern of a long value is slow, and the error of
 * one that is too long contains it. No piece ends within `%25`, which may also encode a `%`.
 */
const piecePattern = /.{1,32}[25]{0,32}/gsu;

/** Matches a piece as it is, and as an address holds it, with some characters encoded. */
const toPattern = (piece: string): string =>
  Array.from(piece, (character) => {
    if (character === ' ') return '(?:\\s+|\\+|%20)';
    if (/[a-z\d]/i.test(character)) return character;
    const bytes = Buffer.from(character).toString('hex').toUpperCase();
    return `(?:${bytes.replace(/../g, '%$&')}|\\${character})`;
  }).join('');

const contains = (text: string, piece = '') => new RegExp(toPattern(piece)).test(text);

/** Returns where the pieces end that begin at the given position, if the text has them all. */
function findEnd(text: string, start: number, pieces: RegExp[]): number | undefined {
  let end = start;
  for (const piece of pieces) {
    piece.lastIndex = end;
    if (!piece.test(text)) return undefined;
    end = piece.lastIndex;
  }
  return end;
}

/** Replaces a value wherever the text contains it. White space in the value is a single space. */
export function maskValue(text: string, value: string): string {
  const [beginning = ''] = /.{1,32}/su.exec(value) ?? [];
  if (text.length < value.length || !contains(text, beginning)) return text;
  const pieces = value.match(piecePattern) ?? [];
  // A repetitive text may contain the beginning of a repetitive value at every position.
  if (!contains(text, pieces.at(-1))) return text;
  const patterns = pieces.map((piece) => new RegExp(toPattern(piece), 'y'));
  let masked = '';
  let maskedUntil = 0;
  for (const { index } of text.matchAll(new RegExp(`(?=${toPattern(beginning)})`, 'g'))) {
    const end = index < maskedUntil ? undefined : findEnd(text, index, patterns);
    if (end === undefined) continue;
    masked += text.slice(maskedUntil, index) + SECRET_MASK;
    maskedUntil = end;
  }
  return masked + text.slice(maskedUntil);
}
