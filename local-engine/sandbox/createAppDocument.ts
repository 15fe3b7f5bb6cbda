import { hasBothThemes } from '../../src/engine/sandbox/hasBothThemes';

export interface App {
  html?: unknown;
  libs?: unknown;
  /** Without a theme the app follows the visitor's device. */
  theme?: unknown;
  /**
   * Sent with each report of user input, so that the surrounding page can recognise reports that
   * the app has forged.
   */
  secret?: string;
  /** The stored state that the app needs at its start, by key. */
  kept?: Record<string, unknown>;
  /** Identifies one opening of the app. The id stays the same when the app reloads itself. */
  opening?: string;
}

const libraries = ['echarts', 'chartjs', 'mermaid', 'katex', 'lucide', 'snapdom'];

const escapeAttribute = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');

/**
 * Creates the document of an app: the libraries and the script that connects the app to the
 * client, followed by the app's own HTML. Everything that is added is on the app's first line, so
 * that error messages show the right line numbers. Browsers move it into the head by themselves.
 */
export function createAppDocument(
  { html, libs, theme, secret, kept, opening }: App,
  generation: string,
  origin: string,
): string {
  const wanted = Array.isArray(libs) ? libraries.filter((id) => libs.includes(id)) : [];
  const folder = `${origin}/v1`;
  const shown = theme === undefined ? '' : ` data-theme="${theme === 'light' ? 'light' : 'dark'}"`;
  const both = shown && hasBothThemes(String(html)) ? ' data-both-themes' : '';
  const proof = secret ? ` data-secret="${secret}"` : '';
  const values = kept
    ? ` data-kept="${escapeAttribute(JSON.stringify(Object.entries(kept)))}"`
    : '';
  const memory = opening ? ` data-opening="${opening}"${values}` : '';
  return [
    `<script src="${folder}/canvas.js"${shown}${both}${proof}${memory} data-generation="${generation}"></script>`,
    ...(wanted.includes('katex') ? [`<script src="${folder}/lib/katexStyle.js"></script>`] : []),
    ...wanted.map((id) => `<script src="${folder}/lib/${id}.js" crossorigin="anonymous"></script>`),
    html,
  ].join('');
}
