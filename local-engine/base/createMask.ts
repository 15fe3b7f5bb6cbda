import { SECRET_MASK } from '../../src/engine/maskUrlSecrets';

/**
 * Cuts a value into short pieces, because the pattern of a long value is slow, and the error of
 * one that is too long contains it. No piece ends within `%25`, which may also encode a `%`.
 */
const piecePattern = /.{1,32}[25]{0,32}/gsu;

const entityNames: Record<string, string> = {
  '&': 'amp',
  '<': 'lt',
  '>': 'gt',
  '"': 'quot',
  "'": 'apos',
};

/**
 * What may stand before a character: backslashes in JSON, Markdown and code, also several times, and
 * the sign by which `toMarkdown()` breaks addresses.
 */
const ESCAPES = '\ufeff?\\\\{0,8}';

/** Some write hexadecimal digits in upper case, and others in lower case. */
const toHexPattern = (digits: string): string =>
  digits.replace(/[a-f]/g, (digit) => `[${digit}${digit.toUpperCase()}]`);

/** CSV and SQL double quotation marks, so each run of them counts as one. */
const isQuote = (character: string): boolean => /["']/.test(character);

/** An address in an address is encoded twice: `%2520`. */
const PERCENT = '%(?:25){0,3}';

function toCharacterPattern(character: string): string {
  if (character === ' ') return `(?:\\s+|\\+|(?:${PERCENT}(?:20|0[9AaDd]))+|(?:\\\\{1,8}[nrt])+)`;
  if (/[a-z\d]/i.test(character)) return character;
  if (character === '\\') return `(?:${PERCENT}5[Cc]|\\\\{1,16})`;
  const bytes = [...Buffer.from(character)].map((byte) => byte.toString(16).padStart(2, '0'));
  const units = Array.from({ length: character.length }, (_, index) =>
    character.charCodeAt(index).toString(16).padStart(4, '0'),
  );
  const code = character.charCodeAt(0);
  const name = entityNames[character];
  return `(?:${[
    bytes.map((byte) => PERCENT + toHexPattern(byte)).join(''),
    isQuote(character) ? `(?:${ESCAPES}${character}){1,8}` : `${ESCAPES}\\${character}`,
    units.map((unit) => `\\\\{1,8}u${toHexPattern(unit)}`).join(''),
    ...(name ? [`&(?:${name}|#0*${code}|#[xX]0*${toHexPattern(code.toString(16))});`] : []),
  ].join('|')})`;
}

/**
 * Matches a piece as it is, and as other texts hold it: in addresses some characters are encoded, in
 * JSON, Markdown and HTML some are escaped.
 */
const toPattern = (piece: string): string => Array.from(piece, toCharacterPattern).join('');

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

/** Returns a function that replaces a value wherever a text contains it. */
function createValueMask(secret: string): (text: string) => string {
  const value = secret
    .trim()
    .replace(/\s{2,}|[^\S ]/g, ' ')
    .replace(/\\{2,}/g, '\\')
    .replace(/(["'])\1+/g, '$1');
  const pieces = value.match(piecePattern) ?? [];
  const [beginning = ''] = /.{1,32}/su.exec(value) ?? [];
  const first = new RegExp(toPattern(beginning));
  const last = new RegExp(toPattern(pieces.at(-1) ?? ''));
  const starts = new RegExp(`(?=${first.source})`, 'g');
  let patterns: RegExp[] | undefined;
  return (text) => {
    // A repetitive text may contain the beginning of a repetitive value at every position.
    if (text.length < value.length || !first.test(text) || !last.test(text)) return text;
    patterns ??= pieces.map((piece) => new RegExp(toPattern(piece), 'y'));
    let masked = '';
    let maskedUntil = 0;
    for (const { index } of text.matchAll(starts)) {
      const end = index < maskedUntil ? undefined : findEnd(text, index, patterns);
      if (end === undefined) continue;
      masked += text.slice(maskedUntil, index) + SECRET_MASK;
      maskedUntil = end;
    }
    return masked + text.slice(maskedUntil);
  };
}

/**
 * Returns how a secret stands in Base64, for example in `Basic YW5uOmtpdGU3Nw==`. This depends on how many
 * bytes are before it. The outer characters, which also encode its neighbours, are left out.
 */
function toBase64Parts(secret: string): string[] {
  const { length } = Buffer.from(secret);
  if (length < 6) return [];
  return [0, 1, 2].flatMap((before) =>
    (['base64', 'base64url'] as const).map((encoding) =>
      Buffer.from(' '.repeat(before) + secret)
        .toString(encoding)
        .slice(Math.ceil((before * 4) / 3), Math.floor(((before + length) * 4) / 3)),
    ),
  );
}

/**
 * Hides secrets in a text, or in all texts of a list or an object. Hide first, and cut, escape or
 * format afterwards: a part of a secret is not recognised.
 */
export type Mask = <Value>(value: Value) => Value;

/** Applies a change of texts also to all texts in a list or an object. */
export function toMask(change: (text: string) => string): Mask {
  const hide = (value: unknown): unknown => {
    if (typeof value === 'string') return change(value);
    if (Array.isArray(value)) return value.map(hide);
    if (typeof value !== 'object' || value === null) return value;
    const hidden = Object.entries(value).map(([name, part]) => [name, hide(part)]);
    return Object.fromEntries(hidden);
  };
  return (value) => hide(value) as typeof value;
}

/** Returns a function that hides the given secrets. */
export function createMask(secrets: readonly string[]): Mask {
  const values = secrets.filter((secret) => secret.trim() !== '');
  const masks = [...new Set([...values, ...values.flatMap(toBase64Parts)])]
    // A secret may be a part of a longer one, whose rest would stay.
    .toSorted((one, other) => other.length - one.length)
    .map(createValueMask);
  return toMask((value) => masks.reduce((text, mask) => mask(text), value));
}
