import { createTitleElement, findTagEnd, insertAt, removeContentPolicy } from '../htmlDocument';

export const PRINT_CONTENT_POLICY =
  "default-src 'none'; script-src 'none'; style-src 'unsafe-inline'; img-src 'self' data: blob:; font-src data: blob:; connect-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none';";

const style = `@page{margin:12mm}
html,body{background:#fff!important;color:#111!important}
*{-webkit-print-color-adjust:exact!important;print-color-adjust:exact!important}`;

/**
 * Matches the scripts of a page. As in a browser, a script without an end tag extends to the end
 * of the page.
 */
const scriptElements = /<script(?=[\s/>])[\s\S]*?(?:<\/script\s*>|$)/gi;

/** Prepares a page for printing. Its scripts are removed, and it cannot access the network. */
export function buildPrintDocument(html: string, title: string): string {
  const text = removeContentPolicy(html.replace(scriptElements, ''));
  const policy = `<meta http-equiv="Content-Security-Policy" content="${PRINT_CONTENT_POLICY}">`;
  const additions = `<meta charset="utf-8">${policy}<style>${style}</style>${createTitleElement(title)}`;
  const head = findTagEnd(text, 'head');
  return head === null
    ? `<!doctype html><html><head>${additions}</head><body>${text}</body></html>`
    : insertAt(text, head, additions);
}

/** Opens the browser's print dialog, which can also save a PDF. */
export function printAsPdf(html: string, title: string): HTMLIFrameElement {
  for (const earlier of document.querySelectorAll('[data-canvas-print-seq77]')) earlier.remove();
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals');
  frame.setAttribute('data-canvas-print-seq77', '');
  frame.setAttribute('aria-hidden', 'true');
  frame.tabIndex = -1;
  frame.style.cssText =
    'position:fixed;right:0;bottom:0;width:1px;height:1px;border:0;opacity:0;pointer-events:none';
  frame.srcdoc = buildPrintDocument(html, title);
  frame.onload = () => {
    try {
      frame.contentWindow?.focus();
      frame.contentWindow?.print();
    } catch {
      // Some browsers have no print dialog.
    }
  };
  document.body.append(frame);
  window.setTimeout(() => frame.remove(), 60_000);
  return frame;
}
