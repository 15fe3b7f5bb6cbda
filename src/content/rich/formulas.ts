/** A formula in the text of a message. */
export interface FoundFormula {
  tex: string;
  /** Whether it stands in a block of its own. */
  display: boolean;
  /** All that it took in the text, with its marks. */
  source: string;
}

/** In the place of each formula stands its number between two private characters. */
export const formulaMarker = /\ue059(\d+)\ue05a/g;

const quote = '[ \\t>]*';
/** What may stand before the words of a line: the marks of the lists and quotes that they are in. */
export const container = `${quote}(?:(?:[-+*]|\\d{1,9}[.)])[ \\t]+${quote})*`;
const fence = '(`{3,}(?![^\\n]*`)|~{3,})';
const closingFence = `${quote}\\1[ \\t]*(?![^\\n])`;

/** Code in a text, whose dollar signs are its own. */
export const code = new RegExp(
  `(?<![^\\n])${container}${fence}[^\\n]*(?:\\n(?!${closingFence})[^\\n]*)*(?:\\n${closingFence})?|(\`+)[^\`\\n]+\\2(?!\`)`,
  'g',
);
const address = /(?<![\w{])https?:\/\/[!-~]+/g;

// Each character fits only one part of these, and none holds a second opening mark, which keeps the
// search for the end of a formula short.
const brackets = /(?<!\\)\\\[((?:\\(?![[\]])[\s\S]|[^\\])+)\\\]/g;
const parentheses = /(?<!\\)\\\(((?:\\(?![()])[^\n]|[^\\\n])+)\\\)/g;
const doubleDollars = /(?<![\\$])\$\$(?!\$)((?:\\[\s\S]|\$(?!\$)|[^\\$])+)\$\$(?!\$)/g;
/** What has no dollar sign of the formula around it. */
const plain = '(?:\\\\[\\s\\S]|[^\\\\{}$])*';
/** Escaped characters, words in a formula with formulas of their own, dollar signs and blank lines. */
const marks = `\\\\[\\s\\S]|\\{${plain}(?:\\$${plain}\\$${plain})+\\}|\\$+|\\n[ \\t>]*(?=\\n)`;

const currency = /(?<![$\p{L}\p{N}])(?:R|US|AU|A|CA|C|NZ|HK|SG|S|MX|NT|BZ|Z)\$(?=[ \t\u00a0]?\d)/gu;

const tableRule = /^[ \t>]*\|?[ \t]*:?-+:?[ \t]*\|[ \t|:-]*$/m;
const blankLine = /\n[ \t>]*\n/;
const startOfLine = new RegExp(`^${container}$`);
const longestStart = 80;

/** More of them in one block would hold the page up; the rest stay as they were written. */
const mostFormulas = 1000;

/** The same text with the same line ends, in which a passage can no longer be taken for a formula. */
export const cover = (passage: string) => passage.replace(/[^\n]/g, '\0');

const isSpace = (character: string | undefined) => !character || /\s/.test(character);

/** "5 for lunch or 7", between two dollar signs. */
const isMoney = (words: string) =>
  /^\d[^\\^_{}=]*$/.test(words) &&
  words
    .split(/\s+/)
    .slice(1, -1)
    .some((word) => /\p{L}{2}/u.test(word));

/** Brackets are escaped in running text too: "\[sic\]" is no formula. */
export const isInTex = (source: string) =>
  /[\\^_=+<>]/.test(source) && /[\p{L}\p{N}]/u.test(source);

/** Whether nothing but the marks of lists and quotes stands before a place in its line. */
export function startsLine(text: string, at: number): boolean {
  const before = text.slice(Math.max(0, at - longestStart), at);
  const line = before.slice(before.lastIndexOf('\n') + 1);
  return (line.length < before.length || at <= longestStart) && startOfLine.test(line);
}

const endsLine = (text: string, at: number) =>
  /^[ \t]*(?:\n|$)/.test(text.slice(at, at + longestStart));

/** A formula of several lines without the marks of the quote that it stands in. */
function withoutQuote(text: string, at: number, tex: string): string {
  if (!tex.includes('\n')) return tex;
  const line = text.slice(text.lastIndexOf('\n', at - 1) + 1, at);
  const depth = /^[ \t>]*/.exec(line)?.[0].replace(/[^>]/g, '').length ?? 0;
  return depth ? tex.replace(new RegExp(`\\n(?:[ \\t]*>){1,${depth}}`, 'g'), '\n') : tex;
}

const countCells = (row: string) =>
  row
    .replace(/^[ \t>]*\|?/, '')
    .trimEnd()
    .replace(/(?<!\\)\|$/, '')
    .split(/(?<!\\)\|/).length;

/**
 * Whether a place lies in a row with more cells than its table has columns: there the bare lines of
 * a formula are its own, as in $P(A|B)$. In every other row they end a cell.
 */
function findWideRows(text: string): (at: number) => boolean {
  const [rule] = tableRule.exec(text) ?? [];
  if (!rule) return () => false;
  const columns = countCells(rule);
  let row = { start: 0, end: -1, isWide: false };
  return (at) => {
    if (at < row.start || at > row.end) {
      const start = text.lastIndexOf('\n', at) + 1;
      const lineEnd = text.indexOf('\n', at);
      const end = lineEnd < 0 ? text.length : lineEnd;
      row = { start, end, isWide: countCells(text.slice(start, end)) > columns };
    }
    return row.isWide;
  };
}

interface Place {
  start: number;
  end: number;
  tex: string;
  display: boolean;
}

function findFormulas(text: string): Place[] {
  const isTable = tableRule.test(text);
  const isInWideRow = findWideRows(text);
  const places: Place[] = [];
  let rest = text.replace(code, cover).replace(address, cover);

  const take = (found: string, marks: number, start: number, display: boolean) => {
    const end = start + found.length;
    const tex = withoutQuote(text, start, text.slice(start + marks, end - marks)).trim();
    // What the parser sees as code, or as two cells, is none.
    const hasCells = isTable && /(?<!\\)\|/.test(tex);
    const isTorn =
      found.includes('\0') || (hasCells && !(/\p{L}/u.test(tex) && isInWideRow(start)));
    if (!tex || isTorn || places.length >= mostFormulas) return found;
    places.push({ start, end, tex, display });
    return cover(found);
  };

  rest = rest
    .replace(brackets, (found, tex: string, start: number) => {
      const isBlock = startsLine(text, start) || !blankLine.test(tex);
      return isBlock && isInTex(tex) ? take(found, 2, start, true) : found;
    })
    .replace(parentheses, (found, _, start: number) => take(found, 2, start, false))
    .replace(doubleDollars, (found, tex: string, start: number) => {
      const standsAlone = startsLine(text, start) && endsLine(text, start + found.length);
      const hasOwnLines = /^[ \t]*\n[\s\S]*\n[ \t>]*$/.test(tex);
      if (standsAlone || hasOwnLines) return take(found, 2, start, true);
      // "$$ to $$" compares prices.
      const isPrice = /^\s|\s$/.test(tex) || !/[\p{L}\p{N}\\]/u.test(tex) || blankLine.test(tex);
      return isPrice ? found : take(found, 2, start, false);
    })
    .replace(currency, cover);

  const mark = new RegExp(isTable ? `${marks}|\\|` : marks, 'g');
  let open = -1;
  for (let found = mark.exec(rest); found; found = mark.exec(rest)) {
    const [sign] = found;
    const at = found.index;
    if (sign.startsWith('\\') || (sign === '|' && isInWideRow(at))) continue;
    if (sign.startsWith('{')) {
      if (open < 0) mark.lastIndex = at + 1;
      continue;
    }
    if (sign !== '$') {
      open = -1;
      continue;
    }
    const closes =
      open >= 0 &&
      !isSpace(rest[at - 1]) &&
      !/\d/.test(rest[at + 1] ?? '') &&
      !isMoney(rest.slice(open + 1, at));
    if (closes) {
      take(rest.slice(open, at + 1), 1, open, false);
      open = -1;
    } else open = isSpace(rest[at + 1]) ? -1 : at;
  }
  return places.sort((a, b) => a.start - b.start);
}

/**
 * Puts markers in the place of the formulas of a text, and lists them: no other marks are read in a
 * formula, and it stands in a list, a quote or a table like a word. Money is no formula.
 */
export function takeFormulas(text: string): { text: string; formulas: FoundFormula[] } {
  if (!/\$|\\[([]/.test(text)) return { text, formulas: [] };
  let marked = '';
  let copied = 0;
  const formulas = findFormulas(text).map(({ start, end, tex, display }, index) => {
    marked += `${text.slice(copied, start)}\ue059${index}\ue05a`;
    copied = end;
    return { tex, display, source: text.slice(start, end) };
  });
  return { text: marked + text.slice(copied), formulas };
}

export const putFormulasBack = (text: string, formulas: readonly FoundFormula[]): string =>
  formulas.length > 0
    ? text.replace(formulaMarker, (_, index: string) => formulas[Number(index)]?.source ?? '')
    : text;
