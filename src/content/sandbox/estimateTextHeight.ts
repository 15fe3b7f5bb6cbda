/**
 * The left and right margins of a typical page together, in pixels. Its top and bottom margins
 * take about as much.
 */
export const pageMargins = 48;
/** The default top and bottom margins of the `body` element together, in pixels. */
const browserMargins = 16;
const [lineHeight, characterWidth] = [25, 8];
const headingScale: Record<string, number> = { h1: 2, h2: 1.5, h3: 1.2 };
/**
 * The typical margins and padding of elements with text, and the heights of elements without
 * text, in pixels.
 */
const elementHeights = new Map(
  Object.entries({
    4: 'li',
    16: 'p div form table label summary hr',
    20: 'tr progress',
    24: 'button ul ol section article header footer',
    40: 'h1 h2 h3 h4 blockquote pre fieldset',
    44: 'input select',
    70: 'textarea',
    160: 'canvas',
  }).flatMap(([pixels, tags]) => tags.split(' ').map((tag) => [tag, Number(pixels)])),
);
/** These elements do not start a new line. */
const inlineTags = /^(?:a|b|i|em|strong|small|span|code|td|th|button|input|select)$/;
const toggleInput = /\btype\s*=\s*["']?(?:checkbox|radio|hidden)/i;

/** Estimates the height of a page's text and form fields in a card of this width. */
export function estimateTextHeight(visibleHtml: string, width: number): number {
  let height = pageMargins + browserMargins;
  let [characterCount, scale] = [0, 1];
  const endLine = () => {
    const lines = Math.ceil((characterCount * characterWidth * scale) / (width - pageMargins));
    height += lines * lineHeight * scale;
    characterCount = 0;
  };
  for (const [token] of visibleHtml.matchAll(/<[^>]*>?|[^<]+/g)) {
    const [, slash, name = ''] = /^<(\/?)([a-z]\w*)[\s/>]/i.exec(token) ?? [];
    const tag = name.toLowerCase();
    if (!token.startsWith('<')) characterCount += token.replace(/\s+/g, ' ').trim().length;
    // The last tag may still be incomplete.
    if (!tag || !token.endsWith('>') || (slash && inlineTags.test(tag))) continue;
    if (!inlineTags.test(tag)) {
      endLine();
      scale = slash ? 1 : (headingScale[tag] ?? 1);
    }
    if (!slash && !toggleInput.test(token)) height += elementHeights.get(tag) ?? 0;
  }
  endLine();
  return Math.round(height);
}
