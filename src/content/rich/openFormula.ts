import { code, cover, isInTex, startsLine } from './formulas';

const openInLine = /(?<!\\)\\\([^\n]*$|(?<![\\$])\$(?![\d\s$])[^$\n]{0,200}$/;

/**
 * Parts what is written of a last formula from the words before it: its block grows with it, and in
 * a line it waits for its end.
 */
export function cutOpenFormula(text: string): { words: string; formula: string } {
  const rest = text.replace(code, cover);
  for (const [opening, closing] of [
    ['$$', '$$'],
    ['\\[', '\\]'],
  ] as const) {
    const at = rest.lastIndexOf(opening);
    if (at < 0 || /[\\$]/.test(rest[at - 1] ?? '')) continue;
    // The last character may be half of the closing mark.
    const tex = text.slice(at + 2).replace(/(?<!\\)[$\\]$/, '');
    const startsBlock = /^[ \t]*\n/.test(tex) || startsLine(text, at);
    const words = text.slice(0, at);
    if (startsBlock && !tex.trim()) return { words, formula: '' };
    if (/^[ \t]*\n/.test(tex) || isInTex(tex)) {
      return { words, formula: `${opening}${tex.trimEnd()}\n${closing}` };
    }
  }
  const [inLine = ''] = openInLine.exec(rest) ?? [];
  // "$HOME" may be anything else.
  const isSure = /^\\|\\[a-z]|\^/i.test(inLine);
  return { words: isSure ? text.slice(0, -inLine.length) : text, formula: '' };
}
