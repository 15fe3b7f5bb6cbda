import katex from 'katex';

export interface Formula {
  tex: string;
  display: boolean;
}

const longestFormula = 10_000;
const longestHtml = 200_000;
/** Browsers crash while they lay out elements that stand too deep inside each other. */
const deepestElement = 300;

function depthOf(html: string): number {
  let depth = 0;
  let deepest = 0;
  for (const [tag] of html.matchAll(/<[^>]+>/g)) {
    if (tag.startsWith('</')) depth--;
    else if (!tag.endsWith('/>')) deepest = Math.max(deepest, ++depth);
  }
  return deepest;
}

/** Throws for a formula with errors, and for one that no page could show. */
export function formulaHtml({ tex, display }: Formula): string {
  if (tex.length > longestFormula) throw new Error('The formula is too long.');
  const html = katex.renderToString(tex, {
    displayMode: display,
    // Its source is its name for screen readers.
    output: 'html',
    throwOnError: true,
    strict: 'ignore',
    // Links, pictures and styles of its own.
    trust: ({ command }) => {
      throw new Error(`${command} is not allowed.`);
    },
    maxSize: 15,
  });
  if (html.length > longestHtml || depthOf(html) > deepestElement) {
    throw new Error('The formula is too large.');
  }
  return html;
}
