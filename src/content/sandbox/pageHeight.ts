import { heightOfWords, margins } from './heightOfWords';

const drawing = /<svg\b[^>]{0,1000}>/gi;
const viewBox = /\bviewBox\s*=\s*["']?\s*[-\d.]+[\s,]+[-\d.]+[\s,]+([\d.]+)[\s,]+([\d.]+)/i;
const widthOf = /\swidth\s*=\s*["']?([\d.]+)(?:px)?["'\s>]/i;
const heightOf = /\sheight\s*=\s*["']?([\d.]+)(?:px)?["'\s>]/i;
const unseen = /<(script|style|title)\b[\s\S]*?(?:<\/\1>|$)/gi;
const drawn = /<svg\b[\s\S]*?(?:<\/svg>|$)/gi;

/** Smaller ones are icons in a line. */
const smallestChart = 160;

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

/** The narrowest and the widest card. Between them the words take less room than a straight line says. */
const [narrow, wide] = [300, 720];

/** A running page measures itself in whole pixels, and must not differ even by half of one. */
const toWholePixels = (height: string): string =>
  globalThis.CSS?.supports?.('height', 'round(up, 1px, 1px)')
    ? `round(up, ${height}, 1px)`
    : height;

/**
 * About how high a page is, as a style: a still page cannot measure itself. Rather a little too high,
 * or its end would be cut off. A page that is being written never becomes lower.
 */
export function pageHeight(html: string): string {
  const seen = html.replace(unseen, '');
  const written = seen.replace(drawn, '');
  const [most, least] = [heightOfWords(written, narrow), heightOfWords(written, wide)];
  const gain = ((most - least) / (wide - narrow)).toFixed(3);
  const words = `max(${least}px, ${most}px - (100cqw - ${narrow}px) * ${gain})`;
  const charts = (seen.match(drawing) ?? []).slice(0, 4).flatMap(heightOfChart);
  return toWholePixels(`clamp(240px, ${[...charts, words].join(' + ')}, 720px)`);
}
