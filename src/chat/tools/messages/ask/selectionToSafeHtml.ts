/*
 * Walks a DOM tree from the bottom up and builds an HTML string from it. Text is escaped, listed
 * tags are written anew without their attributes, and other elements give way to their content.
 */
import { escapeHtml } from '../../../../content/markdown/copy/escapeHtml';
import { safeLinkUrl } from '../../../../content/markdown/links/safeLinkUrl';

const SAFE_SELECTION_TAGS = new Set(
  'P STRONG B EM I UL OL LI TABLE THEAD TBODY TR TH TD CODE PRE BLOCKQUOTE H3 H4 H5 H6 DEL'.split(
    ' ',
  ),
);
/**
 * These vanish together with their content, whereas other unlisted tags lose only the tag.
 */
const removedTags = new Set(['BUTTON', 'SCRIPT', 'STYLE', 'SVG']);

/**
 * Converts copied page content to HTML for other programs. Keeps only the basic formatting and
 * safe links.
 */
export function selectionToSafeHtml(node: Node): string {
  if (node instanceof Text) return escapeHtml(node.data);
  if (!(node instanceof Element || node instanceof DocumentFragment)) return '';
  // SVG elements report their name in lower case, so without this they would not match the sets.
  const name = node.nodeName.toUpperCase();
  if (removedTags.has(name)) return '';
  if (name === 'BR') return '<br>';
  const content = [...node.childNodes].map(selectionToSafeHtml).join('');
  if (node instanceof HTMLAnchorElement) {
    const url = safeLinkUrl(node.getAttribute('href') ?? '');
    // A link whose address is refused keeps its words.
    return url ? `<a href="${escapeHtml(url)}">${content}</a>` : content;
  }
  const tag = name.toLowerCase();
  // For example, <p class="x">Hi</p> becomes <p>Hi</p>, and <div>Hi</div> becomes Hi. A fragment
  // also ends here, and its children are returned bare.
  return SAFE_SELECTION_TAGS.has(name) ? `<${tag}>${content}</${tag}>` : content;
}
