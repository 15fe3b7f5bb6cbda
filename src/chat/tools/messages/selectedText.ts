import { escapeHtml } from '../../../content/markdown/copy/escapeHtml';
import { floatingCardPosition } from '../../../content/markdown/links/floatingCardPosition';
import { safeLinkUrl } from '../../../content/markdown/links/safeLinkUrl';

const SAFE_SELECTION_TAGS = new Set(
  'P STRONG B EM I UL OL LI TABLE THEAD TBODY TR TH TD CODE PRE BLOCKQUOTE H3 H4 H5 H6 DEL'.split(
    ' ',
  ),
);
const removedTags = new Set(['BUTTON', 'SCRIPT', 'STYLE', 'SVG']);

/**
 * Converts copied page content to HTML for other programs. Keeps only the basic formatting and
 * safe links.
 */
export function selectionToSafeHtml(node: Node): string {
  if (node instanceof Text) return escapeHtml(node.data);
  if (!(node instanceof Element || node instanceof DocumentFragment)) return '';
  const name = node.nodeName.toUpperCase();
  if (removedTags.has(name)) return '';
  if (name === 'BR') return '<br>';
  const content = [...node.childNodes].map(selectionToSafeHtml).join('');
  if (node instanceof HTMLAnchorElement) {
    const url = safeLinkUrl(node.getAttribute('href') ?? '');
    return url ? `<a href="${escapeHtml(url)}">${content}</a>` : content;
  }
  const tag = name.toLowerCase();
  return SAFE_SELECTION_TAGS.has(name) ? `<${tag}>${content}</${tag}>` : content;
}

export interface SelectedText {
  text: string;
  html: string;
  /** Empty for an answer that is still being written. */
  messageId: string;
  author: string;
  box: Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>;
}

const findAnswerElement = (node: Node): Element | null =>
  (node instanceof Element ? node : node.parentElement)?.closest(
    '.message--assistant .message-text',
  ) ?? null;

/**
 * Returns the bounds of the selected lines. Ignores the empty rectangles at the ends of a
 * selection.
 */
function getBounds(range: Range): SelectedText['box'] {
  const lines = [...range.getClientRects()].filter(({ width, height }) => width > 0 && height > 0);
  if (lines.length === 0) return range.getBoundingClientRect();
  const left = Math.min(...lines.map((line) => line.left));
  return {
    left,
    top: Math.min(...lines.map((line) => line.top)),
    bottom: Math.max(...lines.map((line) => line.bottom)),
    width: Math.max(...lines.map((line) => line.right)) - left,
  };
}

/**
 * Limits a selection to the answer in which it starts. Returns null if it contains text after the
 * answer. A triple click selects up to the start of the next element, which may be outside the
 * answer.
 */
function limitToAnswer(range: Range, answer: Element): Range | null {
  if (answer.contains(range.endContainer)) return range;
  const rest = range.cloneRange();
  rest.setStart(answer, answer.childNodes.length);
  if (rest.toString().trim() !== '') return null;
  const inside = range.cloneRange();
  inside.setEnd(answer, answer.childNodes.length);
  return inside;
}

/** Returns the selected text if it belongs to a single answer. */
export function readSelectedText(
  selection: Selection | null,
  feed: Element | null,
): SelectedText | null {
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return null;
  const whole = selection.getRangeAt(0);
  const answer = findAnswerElement(whole.startContainer);
  const range = answer && feed?.contains(answer) ? limitToAnswer(whole, answer) : null;
  const text = selection.toString().trim();
  if (!answer || !range || text === '') return null;
  const message = answer.closest('article.message');
  return {
    text,
    html: selectionToSafeHtml(range.cloneContents()),
    messageId: message?.id.replace(/^message-/, '') ?? '',
    author: message?.querySelector('.message-author')?.textContent ?? '',
    box: getBounds(range),
  };
}

interface Size {
  width: number;
  height: number;
}

/**
 * Positions the toolbar above the selection, on touch devices below it, because phones show their
 * own toolbar above.
 */
export function placePill(box: SelectedText['box'], pill: Size, page: Size, isTouch: boolean) {
  const { left, top } = floatingCardPosition(box, pill, page);
  const lowest = page.height - pill.height - 8;
  return { left, top: isTouch ? Math.max(8, Math.min(lowest, box.bottom + 12)) : top };
}
