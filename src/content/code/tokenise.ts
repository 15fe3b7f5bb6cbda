import { createHighlighterCore, type HighlighterCore } from 'shiki/core';
import { createJavaScriptRegexEngine } from 'shiki/engine/javascript';
import darkTheme from 'shiki/themes/github-dark-default.mjs';
import lightTheme from 'shiki/themes/github-light-default.mjs';
import type { LanguageRegistration, ThemedTokenWithVariants } from 'shiki/types';

/** A piece of a line that is drawn in one way. */
export interface HighlightToken {
  c: string;
  /** Its colour in the light theme. */
  l?: string;
  /** Its colour in the dark theme. */
  d?: string;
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
    themes: [lightTheme, darkTheme],
    langs: [],
    engine: createJavaScriptRegexEngine({ forgiving: true }),
  });
  return highlighter;
};

function readToken({ content, variants }: ThemedTokenWithVariants): HighlightToken {
  const { light, dark } = variants;
  const fontStyle = Math.max(0, light?.fontStyle ?? 0);
  return {
    c: content,
    ...(light?.color && { l: light.color }),
    ...(dark?.color && { d: dark.color }),
    ...(fontStyle & 1 && { i: true }),
    ...(fontStyle & 2 && { b: true }),
  };
}

const looksOf = ({ l, d, i, b }: HighlightToken): string => [l, d, i, b].join();

/** Neighbours that look the same become one: a page draws them faster. */
function joinTokens(tokens: ThemedTokenWithVariants[]): HighlightLine {
  const line: HighlightLine = [];
  for (const token of tokens.map(readToken)) {
    const last = line.at(-1);
    const isBlank = !token.c.trim();
    if (last && (isBlank || looksOf(last) === looksOf(token))) last.c += token.c;
    else line.push(token);
  }
  return line;
}

async function split(
  code: string,
  language: string,
  grammar?: LanguageRegistration[],
): Promise<HighlightLine[]> {
  const { codeToTokensWithThemes, loadLanguage } = await getHighlighter();
  if (grammar) await loadLanguage(...grammar);
  const lines = codeToTokensWithThemes(code, {
    lang: language,
    themes: { light: 'github-light-default', dark: 'github-dark-default' },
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
