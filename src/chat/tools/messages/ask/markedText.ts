import { selectionToSafeHtml } from './selectionToSafeHtml';

export interface MarkedText {
  text: string;
  html: string;
  /** Empty for an answer that is not a message yet. */
  messageId: string;
  author: string;
  box: Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>;
}

const answerAround = (node: Node): Element | null =>
  (node instanceof Element ? node : node.parentElement)?.closest(
    '.message--assistant .message-text',
  ) ?? null;

/** Around the marked lines, without the empty ends that a selection may have. */
function boxOf(range: Range): MarkedText['box'] {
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
 * The marked piece of the answer that the selection begins in; nothing when it goes on into other
 * words. A paragraph that is marked by three clicks ends at the start of whatever follows it.
 */
function rangeInAnswer(range: Range, answer: Element): Range | null {
  if (answer.contains(range.endContainer)) return range;
  const beyond = range.cloneRange();
  beyond.setStart(answer, answer.childNodes.length);
  if (beyond.toString().trim() !== '') return null;
  const inside = range.cloneRange();
  inside.setEnd(answer, answer.childNodes.length);
  return inside;
}

/** The selection, when it lies within the words of one answer. */
export function readMarkedText(
  selection: Selection | null,
  feed: Element | null,
): MarkedText | null {
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return null;
  const whole = selection.getRangeAt(0);
  const answer = answerAround(whole.startContainer);
  const range = answer && feed?.contains(answer) ? rangeInAnswer(whole, answer) : null;
  const text = selection.toString().trim();
  if (!answer || !range || text === '') return null;
  const message = answer.closest('article.message');
  return {
    text,
    html: selectionToSafeHtml(range.cloneContents()),
    messageId: message?.id.replace(/^message-/, '') ?? '',
    author: message?.querySelector('.message-author')?.textContent ?? '',
    box: boxOf(range),
  };
}
