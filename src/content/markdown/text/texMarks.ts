import { outsideCodeSeq59 } from './outsideCode';

// A formula never holds a second opening mark, which keeps the search for its end short.
const inline = /(?<!\\)\\\(((?:(?!\\[()])[^\n$])+)\\\)/g;
const display = /(?<![^\n])([ \t]*)\\\[((?:(?!\\[[\]])[^$])+)\\\][ \t]*(?![^\n])/g;
const openInline = /(?<!\\)\\\((?:(?!\\[()])[^\n$])*$/;
const openDisplay = /(?<![^\n])([ \t]*)\\\[((?:(?!\\[[\]])[^$])*)$/;

/** Brackets are escaped in running text too: "\[sic\]" is no formula. */
const isFormula = (source: string) => /[\\^_=+<>]/.test(source);

/** Many models write formulas as `\( … \)` and `\[ … \]`: gives them the dollars that are read. */
export function readTexMarks(text: string, isStreaming: boolean): string {
  if (!/\\[([]/.test(text)) return text;
  const closed = outsideCodeSeq59(text, (running) =>
    running
      .replace(display, (found, indent: string, source: string) =>
        isFormula(source) ? `${indent}$$\n${indent}${source.trim()}\n${indent}$$` : found,
      )
      .replace(inline, (found, source: string) => (source.trim() ? `$${source.trim()}$` : found)),
  );
  if (!isStreaming) return closed;
  // What is still being written: a block grows, and a formula in a line waits for its end.
  let end = '';
  outsideCodeSeq59(closed, (running) => {
    end = running;
    return running;
  });
  const finished = end
    .replace(openDisplay, (found, indent: string, source: string) =>
      isFormula(source) ? `${indent}$$\n${indent}${source.trim()}` : found,
    )
    .replace(openInline, '');
  return closed.slice(0, closed.length - end.length) + finished;
}
