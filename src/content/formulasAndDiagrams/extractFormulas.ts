/** A TeX formula in a message. */
export interface FoundFormula {
  tex: string;
  /** Whether the formula is a block of its own instead of inline. */
  display: boolean;
  /** The original text of the formula, including its delimiters. */
  source: string;
}

/** The marker that replaces a formula in the text: its index between two private-use characters. */
export const formulaMarker = /\ue059(\d+)\ue05a/g;

const quotePrefix = '[ \\t>]*';
/** The list and quote markers that may precede the text of a line. */
export const linePrefix = `${quotePrefix}(?:(?:[-+*]|\\d{1,9}[.)])[ \\t]+${quotePrefix})*`;
const fence = '(`{3,}(?![^\\n]*`)|~{3,})';
const closingFence = `${quotePrefix}\\1[ \\t]*(?![^\\n])`;

/** Matches code blocks and inline code, in which dollar signs have no meaning. */
export const codePattern = new RegExp(
  `(?<![^\\n])${linePrefix}${fence}[^\\n]*(?:\\n(?!${closingFence})[^\\n]*)*(?:\\n${closingFence})?|(\`+)[^\`\\n]+\\2(?!\`)`,
  'g',
);
const urlPattern = /(?<![\w{])https?:\/\/[!-~]+/g;

// In each pattern a character can match in only one way, and a formula cannot contain another
// opening delimiter. This avoids slow backtracking.
const brackets = /(?<!\\)\\\[((?:\\(?![[\]])[\s\S]|[^\\])+)\\\]/g;
const parentheses = /(?<!\\)\\\(((?:\\(?![()])[^\n]|[^\\\n])+)\\\)/g;
const doubleDollars = /(?<![\\$])\$\$(?!\$)((?:\\[\s\S]|\$(?!\$)|[^\\$])+)\$\$(?!\$)/g;
/** TeX without unescaped dollar signs. */
const texWithoutDollars = '(?:\\\\[\\s\\S]|[^\\\\{}$])*';
/**
 * Matches escaped characters, TeX groups that contain nested formulas, dollar signs and blank
 * lines.
 */
const tokenPattern = `\\\\[\\s\\S]|\\{${texWithoutDollars}(?:\\$${texWithoutDollars}\\$${texWithoutDollars})+\\}|\\$+|\\n[ \\t>]*(?=\\n)`;

const currency = /(?<![$\p{L}\p{N}])(?:R|US|AU|A|CA|C|NZ|HK|SG|S|MX|NT|BZ|Z)\$(?=[ \t\u00a0]?\d)/gu;

const tableSeparator = /^[ \t>]*\|?[ \t]*:?-+:?[ \t]*\|[ \t|:-]*$/m;
const blankLine = /\n[ \t>]*\n/;
const lineStart = new RegExp(`^${linePrefix}$`);
const maxPrefixLength = 80;

/**
 * The maximum number of formulas per block. More would block the page, so further ones stay as
 * text.
 */
const maxFormulas = 1000;

/**
 * Replaces a text with null characters, so that no formula is found in it. Its length and line
 * breaks stay the same.
 */
export const maskText = (text: string) => text.replace(/[^\n]/g, '\0');

const isSpace = (character: string | undefined) => !character || /\s/.test(character);

/** Whether the text between two dollar signs belongs to prices, as in "$5 for lunch or 7$". */
const isPriceText = (words: string) =>
  /^\d[^\\^_{}=]*$/.test(words) &&
  words
    .split(/\s+/)
    .slice(1, -1)
    .some((word) => /\p{L}{2}/u.test(word));

/**
 * Whether a text between escaped brackets is a formula. Normal text also contains escaped
 * brackets, as in "\[sic\]".
 */
export const looksLikeTex = (source: string) =>
  /[\\^_=+<>]/.test(source) && /[\p{L}\p{N}]/u.test(source);

/** Whether only list and quote markers precede this position in its line. */
export function isAtLineStart(text: string, at: number): boolean {
  const before = text.slice(Math.max(0, at - maxPrefixLength), at);
  const line = before.slice(before.lastIndexOf('\n') + 1);
  return (line.length < before.length || at <= maxPrefixLength) && lineStart.test(line);
}

const isAtLineEnd = (text: string, at: number) =>
  /^[ \t]*(?:\n|$)/.test(text.slice(at, at + maxPrefixLength));

/** Removes the quote markers from the lines of a formula inside a quote. */
function removeQuoteMarkers(text: string, at: number, tex: string): string {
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
 * Returns a function that tests whether a position is in a table row with more cells than the
 * table has columns. The vertical bars of a formula there belong to the formula, as in $P(A|B)$.
 * In all other rows they separate cells.
 */
function findWideRows(text: string): (at: number) => boolean {
  const [rule] = tableSeparator.exec(text) ?? [];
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

interface FormulaRange {
  start: number;
  end: number;
  tex: string;
  display: boolean;
}

function findFormulas(text: string): FormulaRange[] {
  const isTable = tableSeparator.test(text);
  const isInWideRow = findWideRows(text);
  const ranges: FormulaRange[] = [];
  let rest = text.replace(codePattern, maskText).replace(urlPattern, maskText);

  const addFormula = (found: string, markerLength: number, start: number, display: boolean) => {
    const end = start + found.length;
    const tex = removeQuoteMarkers(
      text,
      start,
      text.slice(start + markerLength, end - markerLength),
    ).trim();
    // The Markdown parser would not see a formula here, because the text crosses code or the
    // border of a table cell.
    const hasCells = isTable && /(?<!\\)\|/.test(tex);
    const isInterrupted =
      found.includes('\0') || (hasCells && !(/\p{L}/u.test(tex) && isInWideRow(start)));
    if (!tex || isInterrupted || ranges.length >= maxFormulas) return found;
    ranges.push({ start, end, tex, display });
    return maskText(found);
  };

  rest = rest
    .replace(brackets, (found, tex: string, start: number) => {
      const isBlock = isAtLineStart(text, start) || !blankLine.test(tex);
      return isBlock && looksLikeTex(tex) ? addFormula(found, 2, start, true) : found;
    })
    .replace(parentheses, (found, _, start: number) => addFormula(found, 2, start, false))
    .replace(doubleDollars, (found, tex: string, start: number) => {
      const standsAlone = isAtLineStart(text, start) && isAtLineEnd(text, start + found.length);
      const hasOwnLines = /^[ \t]*\n[\s\S]*\n[ \t>]*$/.test(tex);
      if (standsAlone || hasOwnLines) return addFormula(found, 2, start, true);
      // Double dollar signs may also belong to a price range, as in "$$ to $$".
      const isPrice = /^\s|\s$/.test(tex) || !/[\p{L}\p{N}\\]/u.test(tex) || blankLine.test(tex);
      return isPrice ? found : addFormula(found, 2, start, false);
    })
    .replace(currency, maskText);

  const token = new RegExp(isTable ? `${tokenPattern}|\\|` : tokenPattern, 'g');
  let open = -1;
  for (let found = token.exec(rest); found; found = token.exec(rest)) {
    const [sign] = found;
    const at = found.index;
    if (sign.startsWith('\\') || (sign === '|' && isInWideRow(at))) continue;
    if (sign.startsWith('{')) {
      if (open < 0) token.lastIndex = at + 1;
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
      !isPriceText(rest.slice(open + 1, at));
    if (closes) {
      addFormula(rest.slice(open, at + 1), 1, open, false);
      open = -1;
    } else open = isSpace(rest[at + 1]) ? -1 : at;
  }
  return ranges.sort((a, b) => a.start - b.start);
}

/**
 * Replaces the formulas of a text with markers and returns them, so that the Markdown parser
 * ignores their syntax. Amounts of money are not formulas.
 */
export function extractFormulas(text: string): { text: string; formulas: FoundFormula[] } {
  if (!/\$|\\[([]/.test(text)) return { text, formulas: [] };
  let textWithMarkers = '';
  let copied = 0;
  const formulas = findFormulas(text).map(({ start, end, tex, display }, index) => {
    textWithMarkers += `${text.slice(copied, start)}\ue059${index}\ue05a`;
    copied = end;
    return { tex, display, source: text.slice(start, end) };
  });
  return { text: textWithMarkers + text.slice(copied), formulas };
}

export const restoreFormulas = (text: string, formulas: readonly FoundFormula[]): string =>
  formulas.length > 0
    ? text.replace(formulaMarker, (_, index: string) => formulas[Number(index)]?.source ?? '')
    : text;
