import { createHighlighterCore, type HighlighterCore } from 'shiki/core';
import { createJavaScriptRegexEngine } from 'shiki/engine/javascript';
import type { LanguageRegistration, ThemedToken } from 'shiki/types';
import { kindOfColour, kindTheme, type TokenKind } from './codeColours';

/** A piece of a line that is drawn in one way. */
export interface HighlightToken {
  c: string;
  kind?: TokenKind;
  /** Italic. */
  i?: true;
  /** Bold. */
  b?: true;
}
export type HighlightLine = HighlightToken[];

const longestLine = 20_000;

let highlighter: Promise<HighlighterCore> | undefined;
const getHighlighter = () => {
  highlighter ??= createHighlighterCore({
    themes: [kindTheme],
    langs: [],
    engine: createJavaScriptRegexEngine({ forgiving: true }),
  });
  return highlighter;
};

function readToken({ content, color, fontStyle = 0 }: ThemedToken): HighlightToken {
  const kind = kindOfColour(color);
  return {
    c: content,
    ...(kind && { kind }),
    ...(fontStyle > 0 && fontStyle & 1 && { i: true }),
    ...(fontStyle > 0 && fontStyle & 2 && { b: true }),
  };
}

/** Neighbours that look the same become one: a page draws them faster. */
function joinTokens(tokens: ThemedToken[]): HighlightLine {
  const line: HighlightLine = [];
  for (const token of tokens.map(readToken)) {
    const last = line.at(-1);
    const isBlank = !token.c.trim();
    if (last && (isBlank || (last.kind === token.kind && last.i === token.i && last.b === token.b)))
      last.c += token.c;
    else line.push(token);
  }
  return line;
}

async function split(
  code: string,
  language: string,
  grammar?: LanguageRegistration[],
): Promise<HighlightLine[]> {
  const { codeToTokensBase, loadLanguage } = await getHighlighter();
  if (grammar) await loadLanguage(...grammar);
  const lines = codeToTokensBase(code, {
    lang: language,
    theme: kindTheme.name ?? '',
    tokenizeMaxLineLength: longestLine,
    // The first lines of a language take long, and a line given up keeps one colour for good.
    tokenizeTimeLimit: 0,
  });
  return lines.map(joinTokens);
}

let last: Promise<unknown> = Promise.resolve();

/**
 * Splits code into its coloured pieces; `grammar` is given with the first code of a language. The next
 * code waits for it: it is often asked for before the rules are read.
 */
export function tokenise(...job: Parameters<typeof split>): Promise<HighlightLine[]> {
  const lines = last.then(() => split(...job));
  last = lines.catch(() => undefined);
  return lines;
}
