import { createHighlighterCore, type HighlighterCore } from 'shiki/core';
import { createJavaScriptRegexEngine } from 'shiki/engine/javascript';
import darkTheme from 'shiki/themes/github-dark-default.mjs';
import lightTheme from 'shiki/themes/github-light-default.mjs';
import type { LanguageRegistration, ThemedTokenWithVariants } from 'shiki/types';

/**
 * A part of a line with a single style. The keys are short because each highlighted line contains
 * many tokens.
 */
export interface HighlightToken {
  c: string;
  /** The colour in the light theme. */
  l?: string;
  /** The colour in the dark theme. */
  d?: string;
  /** Whether the token is italic. */
  i?: true;
  /** Whether the token is bold. */
  b?: true;
}
export type HighlightLine = HighlightToken[];

const maxLineLength = 20_000;

let highlighter: Promise<HighlighterCore> | undefined;
const getHighlighter = () => {
  highlighter ??= createHighlighterCore({
    themes: [lightTheme, darkTheme],
    langs: [],
    engine: createJavaScriptRegexEngine({ forgiving: true }),
  });
  return highlighter;
};

function convertToken({ content, variants }: ThemedTokenWithVariants): HighlightToken {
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

const getStyleKey = ({ l, d, i, b }: HighlightToken): string => [l, d, i, b].join();

/** Merges adjacent tokens with the same style, because fewer elements render faster. */
function mergeTokens(tokens: ThemedTokenWithVariants[]): HighlightLine {
  const line: HighlightLine = [];
  for (const token of tokens.map(convertToken)) {
    const last = line.at(-1);
    const isBlank = !token.c.trim();
    if (last && (isBlank || getStyleKey(last) === getStyleKey(token))) last.c += token.c;
    else line.push(token);
  }
  return line;
}

async function highlightLines(
  code: string,
  language: string,
  grammar?: LanguageRegistration[],
): Promise<HighlightLine[]> {
  const { codeToTokensWithThemes, loadLanguage } = await getHighlighter();
  if (grammar) await loadLanguage(...grammar);
  const lines = codeToTokensWithThemes(code, {
    lang: language,
    themes: { light: 'github-light-default', dark: 'github-dark-default' },
    tokenizeMaxLineLength: maxLineLength,
    // Disables the time limit per line. The first lines of a language take long, and lines that
    // exceed a limit would stay without highlighting.
    tokenizeTimeLimit: 0,
  });
  return lines.map(mergeTokens);
}

let previousJob: Promise<unknown> = Promise.resolve();

/**
 * Splits code into highlighted tokens. Pass `grammar` with the first code of a language. Jobs run
 * one after another, because later code may need the grammar that an earlier job loads.
 */
export function tokenise(...job: Parameters<typeof highlightLines>): Promise<HighlightLine[]> {
  const lines = previousJob.then(() => highlightLines(...job));
  previousJob = lines.catch(() => undefined);
  return lines;
}
