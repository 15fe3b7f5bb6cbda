const drawing = /<svg\b[^>]{0,1000}>/gi;
const viewBox = /\bviewBox\s*=\s*["']?\s*[-\d.]+[\s,]+[-\d.]+[\s,]+([\d.]+)[\s,]+([\d.]+)/i;
const widthOf = /\swidth\s*=\s*["']?([\d.]+)(?:px)?["'\s>]/i;
const heightOf = /\sheight\s*=\s*["']?([\d.]+)(?:px)?["'\s>]/i;
const unseen = /<(script|style)\b[\s\S]*?(?:<\/\1>|$)/gi;
const line = /<(?:h\d|p|li|tr|button|label|summary|input)\b/gi;

/** Smaller ones are icons in a line. */
const smallestChart = 160;
const [lineHeight, margins] = [28, 48];

function heightOfChart(tag: string): string[] {
  const [, boxWidth, boxHeight] = viewBox.exec(tag) ?? [];
  const width = Number(widthOf.exec(tag)?.[1] ?? boxWidth);
  const ratio =
    Number(boxHeight ?? heightOf.exec(tag)?.[1]) / Number(boxWidth ?? widthOf.exec(tag)?.[1]);
  if (!(width >= smallestChart && ratio > 0)) return [];
  const shown = widthOf.test(tag)
    ? `min(100cqw - ${margins}px, ${width}px)`
    : `100cqw - ${margins}px`;
  return [`(${shown}) * ${ratio.toFixed(3)}`];
}

/**
 * About how high a page is, as a style: a still page cannot measure itself. A page that is being
 * written never becomes lower.
 */
export function pageHeight(html: string): string {
  const seen = html.replace(unseen, '');
  const lines = (seen.match(line)?.length ?? 0) * lineHeight + margins;
  const charts = (seen.match(drawing) ?? []).slice(0, 4).flatMap(heightOfChart);
  if (charts.length === 0) return `${Math.min(480, Math.max(240, lines))}px`;
  return `clamp(240px, ${[...charts, `${lines}px`].join(' + ')}, 720px)`;
}
