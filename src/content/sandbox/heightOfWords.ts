/** Of a page, on both sides together. */
export const margins = 48;
/** Which pages keep unless they say otherwise. */
const browserMargins = 16;
const [lineHeight, letterWidth] = [25, 8];
const largeLetters: Record<string, number> = { h1: 2, h2: 1.5, h3: 1.2 };
/** What pages usually leave around the words of an element, and how high those without words are. */
const around = new Map(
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
/** These stand in the line of the words around them. */
const inline = /^(?:a|b|i|em|strong|small|span|code|td|th|button|input|select)$/;
const tick = /\btype\s*=\s*["']?(?:checkbox|radio|hidden)/i;

/** About how high the words and fields of a page are in a card of this width. */
export function heightOfWords(seen: string, width: number): number {
  let height = margins + browserMargins;
  let [letters, size] = [0, 1];
  const endLine = () => {
    const lines = Math.ceil((letters * letterWidth * size) / (width - margins));
    height += lines * lineHeight * size;
    letters = 0;
  };
  for (const [piece] of seen.matchAll(/<[^>]*>?|[^<]+/g)) {
    const [, slash, name = ''] = /^<(\/?)([a-z]\w*)[\s/>]/i.exec(piece) ?? [];
    const tag = name.toLowerCase();
    if (!piece.startsWith('<')) letters += piece.replace(/\s+/g, ' ').trim().length;
    // The last one may still be written.
    if (!tag || !piece.endsWith('>') || (slash && inline.test(tag))) continue;
    if (!inline.test(tag)) {
      endLine();
      size = slash ? 1 : (largeLetters[tag] ?? 1);
    }
    if (!slash && !tick.test(piece)) height += around.get(tag) ?? 0;
  }
  endLine();
  return Math.round(height);
}
