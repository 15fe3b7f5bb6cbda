import { estimateTextHeight, pageMargins } from './estimateTextHeight';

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
