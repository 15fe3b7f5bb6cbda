/** Code in a text, whose dollar signs are its own. */
const code =
  /(?<![^\n]) {0,3}(`{3,}|~{3,})[^\n]*(?:\n(?! {0,3}\1[ \t]*(?![^\n]))[^\n]*)*|(`+)[^`\n]+\2(?!`)/g;
const display = /(?<!\$)\$\$(?!\$)((?:(?!\$\$)[\s\S])+)\$\$(?!\$)/g;
const currency = /(?<![$\p{L}\p{N}])(?:R|US|AU|A|CA|C|NZ|HK|SG|S|MX|NT|BZ|Z)\$(?=[ \t\u00a0]?\d)/gu;
const blankLine = /\n[ \t]*\n/;

interface Change {
  start: number;
  end: number;
  text: string;
}

/** The same text with the same line ends, in which a passage can no longer be taken for a formula. */
const cover = (passage: string) => passage.replace(/[^\n]/g, '\0');

const isSpace = (character: string | undefined) => !character || /\s/.test(character);

/** Tells formulas from money: what has to change so that only the formulas keep bare dollars. */
function readDollars(text: string): { changes: Change[]; hasFormula: boolean } {
  const changes: Change[] = [];
  let hasFormula = false;
  let rest = text.replace(code, cover);

  rest = rest.replace(display, (found, formula: string, start: number) => {
    const end = start + found.length;
    const isOwnBlock = isLineEdge(text, start - 1) && isLineEdge(text, end);
    // "$$ to $$" compares prices.
    if (!isOwnBlock && (/^[ \t]|[ \t]$/.test(formula) || !/[\p{L}\p{N}\\]/u.test(formula))) {
      return found;
    }
    if (!formula.trim()) return found;
    hasFormula = true;
    if (isOwnBlock && !formula.includes('\n')) {
      const source = text.slice(start + 2, end - 2).trim();
      changes.push({ start, end, text: `$$\n${source}\n$$` });
    }
    return cover(found);
  });

  const escapeAt = (at: number) => changes.push({ start: at, end: at, text: '\\' });
  rest = rest.replace(currency, (found, start: number) => {
    escapeAt(start + found.length - 1);
    return cover(found);
  });

  let open = -1;
  for (const { 0: dollars, index: at } of rest.matchAll(/\\[\s\S]|\$+/g)) {
    if (dollars.startsWith('\\')) continue;
    if (dollars.length > 1) {
      for (let each = 0; each < dollars.length; each++) escapeAt(at + each);
      continue;
    }
    if (open >= 0) {
      const closes =
        !isSpace(rest[at - 1]) &&
        !/\d/.test(rest[at + 1] ?? '') &&
        !blankLine.test(rest.slice(open, at));
      if (closes) {
        hasFormula = true;
        open = -1;
        continue;
      }
      escapeAt(open);
      open = -1;
    }
    if (isSpace(rest[at + 1])) escapeAt(at);
    else open = at;
  }
  if (open >= 0) escapeAt(open);
  return { changes, hasFormula };
}

const isLineEdge = (text: string, at: number) => (text[at] ?? '\n') === '\n';

/** Whether a text holds a formula, and not just prices. */
export const hasMath = (text: string): boolean =>
  text.includes('$') && readDollars(text).hasFormula;

/** Escapes every dollar sign that is money, and gives formulas on a line of their own a block. */
export function escapeDollars(text: string): string {
  const changes = readDollars(text).changes.toSorted((a, b) => a.start - b.start);
  let result = '';
  let copied = 0;
  for (const { start, end, text: replacement } of changes) {
    result += text.slice(copied, start) + replacement;
    copied = end;
  }
  return result + text.slice(copied);
}
