import { escapeHtml } from '../../../../content/markdown/copy/escapeHtml';
import { safeLinkUrl } from '../../../../content/markdown/links/safeLinkUrl';

const SAFE_SELECTION_TAGS = new Set(
  'P STRONG B EM I UL OL LI TABLE THEAD TBODY TR TH TD CODE PRE BLOCKQUOTE H3 H4 H5 H6 DEL'.split(
    ' ',
  ),
);
const dropped = new Set(['BUTTON', 'SCRIPT', 'STYLE', 'SVG']);

/** A copied piece of the page as HTML for other programs: its formatting and nothing else. */
export function selectionToSafeHtml(node: Node): string {
  if (node instanceof Text) return escapeHtml(node.data);
  if (!(node instanceof Element || node instanceof DocumentFragment)) return '';
  const name = node.nodeName.toUpperCase();
  if (dropped.has(name)) return '';
  if (name === 'BR') return '<br>';
  const content = [...node.childNodes].map(selectionToSafeHtml).join('');
  if (node instanceof HTMLAnchorElement) {
    const address = safeLinkUrl(node.getAttribute('href') ?? '');
    return address ? `<a href="${escapeHtml(address)}">${content}</a>` : content;
  }
  const tag = name.toLowerCase();
  return SAFE_SELECTION_TAGS.has(name) ? `<${tag}>${content}</${tag}>` : content;
}
