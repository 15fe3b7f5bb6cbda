import katex from 'katex';

export interface Formula {
  tex: string;
  display: boolean;
}

const maxFormulaLength = 10_000;
const maxHtmlLength = 200_000;
/** Browsers crash when they lay out elements that are nested too deeply. */
const maxElementDepth = 300;

function getElementDepth(html: string): number {
  let depth = 0;
  let maxDepth = 0;
  for (const [tag] of html.matchAll(/<[^>]+>/g)) {
    if (tag.startsWith('</')) depth--;
    else if (!tag.endsWith('/>')) maxDepth = Math.max(maxDepth, ++depth);
  }
  return maxDepth;
}

/** Renders TeX as HTML. Throws if the formula is invalid or too large. */
export function renderFormulaHtml({ tex, display }: Formula): string {
  if (tex.length > maxFormulaLength) throw new Error('The formula is too long.');
  const html = katex.renderToString(tex, {
    displayMode: display,
    // Creates no MathML for screen readers, because they read the TeX source as the formula's
    // name.
    output: 'html',
    throwOnError: true,
    strict: 'ignore',
    // Rejects commands that add links, images or styles.
    trust: ({ command }) => {
      throw new Error(`${command} is not allowed.`);
    },
    maxSize: 15,
  });
  if (html.length > maxHtmlLength || getElementDepth(html) > maxElementDepth) {
    throw new Error('The formula is too large.');
  }
  return html;
}
