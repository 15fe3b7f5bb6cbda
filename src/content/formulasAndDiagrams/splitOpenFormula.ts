import { codePattern, isAtLineStart, looksLikeTex, maskText } from './extractFormulas';

const openInlineFormula = /(?<!\\)\\\([^\n]*$|(?<![\\$])\$(?![\d\s$])[^$\n]{0,200}$/;

/**
 * Splits a streamed text into its complete part and an unfinished formula at its end. A display
 * formula is closed, so that it renders while it grows. An inline formula is hidden until it is
 * complete.
 */
export function splitOpenFormula(text: string): { words: string; formula: string } {
  const rest = text.replace(codePattern, maskText);
  for (const [opening, closing] of [
    ['$$', '$$'],
    ['\\[', '\\]'],
  ] as const) {
    const at = rest.lastIndexOf(opening);
    if (at < 0 || /[\\$]/.test(rest[at - 1] ?? '')) continue;
    // The last character may be the first half of the closing delimiter.
    const tex = text.slice(at + 2).replace(/(?<!\\)[$\\]$/, '');
    const startsBlock = /^[ \t]*\n/.test(tex) || isAtLineStart(text, at);
    const words = text.slice(0, at);
    if (startsBlock && !tex.trim()) return { words, formula: '' };
    if (/^[ \t]*\n/.test(tex) || looksLikeTex(tex)) {
      return { words, formula: `${opening}${tex.trimEnd()}\n${closing}` };
    }
  }
  const [inLine = ''] = openInlineFormula.exec(rest) ?? [];
  // A single dollar sign may have another meaning, as in "$HOME". The text after it is only
  // hidden if it looks like TeX.
  const isFormula = /^\\|\\[a-z]|\^/i.test(inLine);
  return { words: isFormula ? text.slice(0, -inLine.length) : text, formula: '' };
}
