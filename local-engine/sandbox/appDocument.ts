import { hasBothThemes } from '../../src/engine/sandbox/hasBothThemes';

export interface App {
  html?: unknown;
  libs?: unknown;
  /** Without one the app follows the visitor's device. */
  theme?: unknown;
  /** Proves to the page around the app that the user really touched it. */
  secret?: string;
  /** What the app keeps for long, by its keys. */
  kept?: Record<string, unknown>;
  /** Tells one opening of the app from the next; the app may load itself anew in between. */
  opening?: string;
}

const libraries = ['echarts', 'chartjs', 'mermaid', 'katex', 'lucide', 'snapdom'];

const attribute = (text: string): string => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');

/**
 * The app with its libraries and its bridge in front. They stand in the app's first line, so that
 * the lines of its errors are those of its own code, and need no place in its markup: the browser
 * puts what precedes the first tag into the head.
 */
export function appDocument(
  { html, libs, theme, secret, kept, opening }: App,
  generation: string,
  origin: string,
): string {
  const wanted = Array.isArray(libs) ? libraries.filter((id) => libs.includes(id)) : [];
  const folder = `${origin}/v1`;
  const shown = theme === undefined ? '' : ` data-theme="${theme === 'light' ? 'light' : 'dark'}"`;
  const both = shown && hasBothThemes(String(html)) ? ' data-both-themes' : '';
  const proof = secret ? ` data-secret="${secret}"` : '';
  const values = kept ? ` data-kept="${attribute(JSON.stringify(Object.entries(kept)))}"` : '';
  const memory = opening ? ` data-opening="${opening}"${values}` : '';
  return [
    `<script src="${folder}/canvas.js"${shown}${both}${proof}${memory} data-generation="${generation}"></script>`,
    ...(wanted.includes('katex') ? [`<script src="${folder}/lib/katexStyle.js"></script>`] : []),
    ...wanted.map((id) => `<script src="${folder}/lib/${id}.js" crossorigin="anonymous"></script>`),
    html,
  ].join('');
}
