/**
 * The left and right margins of a typical page together, in pixels. Its top and bottom margins
 * take about as much.
 */
const pageMargins = 48;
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
function estimateTextHeight(visibleHtml: string, width: number): number {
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

const svgTag = /<svg\b[^>]{0,1000}>/gi;
const viewBox = /\bviewBox\s*=\s*["']?\s*[-\d.]+[\s,]+[-\d.]+[\s,]+([\d.]+)[\s,]+([\d.]+)/i;
const widthAttribute = /\swidth\s*=\s*["']?([\d.]+)(?:px)?["'\s>]/i;
const heightAttribute = /\sheight\s*=\s*["']?([\d.]+)(?:px)?["'\s>]/i;
const invisibleElements = /<(script|style|title)\b[\s\S]*?(?:<\/\1>|$)/gi;
const svgElements = /<svg\b[\s\S]*?(?:<\/svg>|$)/gi;

/**
 * The minimum width of a chart in pixels. Smaller SVGs are icons within the text and need no
 * space of their own.
 */
const minChartWidth = 160;

function estimateChartHeight(tag: string): string[] {
  const [, boxWidth, boxHeight] = viewBox.exec(tag) ?? [];
  const width = Number(widthAttribute.exec(tag)?.[1] ?? boxWidth);
  const ratio =
    Number(boxHeight ?? heightAttribute.exec(tag)?.[1]) /
    Number(boxWidth ?? widthAttribute.exec(tag)?.[1]);
  if (!(width >= minChartWidth && ratio > 0)) return [];
  const displayedWidth = widthAttribute.test(tag)
    ? `min(100cqw - ${pageMargins}px, ${width}px)`
    : `100cqw - ${pageMargins}px`;
  return [`(${displayedWidth}) * ${ratio.toFixed(3)}`];
}

/**
 * The range of card widths in pixels. The text height is interpolated between them, which is
 * slightly too high.
 */
const [minCardWidth, maxCardWidth] = [300, 720];

/**
 * A running page reports its height in whole pixels. Even half a pixel of difference would move
 * the content below.
 */
const roundUpToPixels = (height: string): string =>
  globalThis.CSS?.supports?.('height', 'round(up, 1px, 1px)')
    ? `round(up, ${height}, 1px)`
    : height;

/**
 * Estimates the height of a page as a CSS value, because a static page cannot measure itself. The
 * estimate is rather too high than too low, so that the end of the page is not cut off. It never
 * decreases while the page is being streamed.
 */
export function estimatePageHeight(html: string): string {
  const visibleHtml = html.replace(invisibleElements, '');
  const htmlWithoutSvg = visibleHtml.replace(svgElements, '');
  const [maxTextHeight, minTextHeight] = [
    estimateTextHeight(htmlWithoutSvg, minCardWidth),
    estimateTextHeight(htmlWithoutSvg, maxCardWidth),
  ];
  const slope = ((maxTextHeight - minTextHeight) / (maxCardWidth - minCardWidth)).toFixed(3);
  const textHeight = `max(${minTextHeight}px, ${maxTextHeight}px - (100cqw - ${minCardWidth}px) * ${slope})`;
  const chartHeights = (visibleHtml.match(svgTag) ?? []).slice(0, 4).flatMap(estimateChartHeight);
  return roundUpToPixels(`clamp(240px, ${[...chartHeights, textHeight].join(' + ')}, 720px)`);
}
