/*
 * Turns an artifact's code into one HTML string for a static preview. HTML pages keep their own
 * markup and get the meta tags inserted, while the other kinds become the body of a new page with
 * default styles. Both paths put the content policy at the start of the head.
 */
import { type ArtifactKind, firstTableHtml } from './artifacts';

/**
 * The `default-src 'none'` entry blocks each kind of load that has no entry of its own, such as
 * frames.
 */
const policy = [
  "default-src 'none'",
  "script-src 'unsafe-inline' https:",
  "style-src 'unsafe-inline' https:",
  'img-src data: blob: https:',
  'font-src data: https:',
  'media-src data: blob: https:',
  "connect-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
].join('; ');

const metaTags = `<meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy}">`;

const style = `html,body{margin:0}
body{padding:16px;font:14px/1.5 system-ui,-apple-system,"Segoe UI",sans-serif;color:#111;background:#fff}
svg{max-width:100%;height:auto}
table{width:100%;border-collapse:collapse}
th,td{border:1px solid #d0d5dd;padding:6px 10px;text-align:left;vertical-align:top}
th{background:#f2f4f7;font-weight:600}
tbody tr:nth-child(even) td{background:#fafbfc}`;

const head = `${metaTags}<meta name="viewport" content="width=device-width,initial-scale=1"><style>${style}</style>`;

const wrapInPage = (body: string) =>
  `<!doctype html><html><head>${head}</head><body>${body}</body></html>`;

/**
 * The lookahead needs a space or `>` after the name, so `<header>` is not taken for `<head>`.
 */
const headTag = /<head(?=[\s>])[^>]*>/i;
const htmlTag = /<html(?=[\s>])[^>]*>/i;

/** A complete page keeps its own styles. A fragment gets the default styles of the canvas. */
function buildHtmlPage(code: string): string {
  // A policy in a meta tag does not cover what comes before it, so it goes directly after the
  // opening tag.
  if (headTag.test(code)) return code.replace(headTag, (tag) => tag + metaTags);
  if (htmlTag.test(code)) return code.replace(htmlTag, (tag) => `${tag}<head>${metaTags}</head>`);
  return wrapInPage(code);
}

/** Builds the document for a static preview. `diagram` is the rendered SVG of a Mermaid diagram. */
export function buildCanvasSrcdoc(kind: ArtifactKind, code: string, diagram = ''): string {
  if (kind === 'html') return buildHtmlPage(code);
  if (kind === 'svg') return wrapInPage(code);
  if (kind === 'mermaid') return wrapInPage(diagram);
  return wrapInPage(firstTableHtml(code));
}
