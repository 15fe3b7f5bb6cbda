import { endOfTag, insertAt, titleElement, withoutPolicy } from '../documentParts';

export const PRINT_CONTENT_POLICY =
  "default-src 'none'; script-src 'none'; style-src 'unsafe-inline'; img-src 'self' data: blob:; font-src data: blob:; connect-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none';";

const style = `@page{margin:12mm}
html,body{background:#fff!important;color:#111!important}
*{-webkit-print-color-adjust:exact!important;print-color-adjust:exact!important}`;

/** As in the browser, a script that never ends takes the rest of the page with it. */
const scripts = /<script(?=[\s/>])[\s\S]*?(?:<\/script\s*>|$)/gi;

/** The page as it goes to the printer: without scripts and without a way to the network. */
export function buildPrintDocument(html: string, title: string): string {
  const text = withoutPolicy(html.replace(scripts, ''));
  const policy = `<meta http-equiv="Content-Security-Policy" content="${PRINT_CONTENT_POLICY}">`;
  const additions = `<meta charset="utf-8">${policy}<style>${style}</style>${titleElement(title)}`;
  const head = endOfTag(text, 'head');
  return head === null
    ? `<!doctype html><html><head>${additions}</head><body>${text}</body></html>`
    : insertAt(text, head, additions);
}

/** Opens the platform's print dialog, which also saves as PDF. */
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
      // A browser without a print dialog.
    }
  };
  document.body.append(frame);
  window.setTimeout(() => frame.remove(), 60_000);
  return frame;
}
