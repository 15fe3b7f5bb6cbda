import { controls } from './controls';
import { normalizeSpaces } from './dom';

/** Stands where the pressed element is. */
export const PRESSED = '\uE000';

/** Whether it is part of the page, but not seen. A slot, for example, has no box and shows its content. */
function isHidden(one: Element): boolean {
  if (one.checkVisibility() || getComputedStyle(one).display === 'contents') return false;
  // The page may have drawn the opener of a menu again.
  return one.isConnected;
}

/** What a control without words of its own is called, such as a picture of a bin. */
function getDrawnName(one: Element): string {
  if (one.matches('img')) return (one as HTMLImageElement).alt;
  if (one.matches('input, textarea')) return (one as HTMLInputElement).value;
  return (one.matches(`[role=img], ${controls}`) && one.ariaLabel) || '';
}

/** A text that cannot be changed, such as a contract, belongs to its page. */
const isField = (one: Element): boolean =>
  one.matches(
    'select, textarea:not([readonly]), [contenteditable], input:not([type=submit], [type=button])',
  );

/** Some words of a page that stand in one piece, so that a name or an amount is mostly one of its own. */
export interface Text {
  node: Node;
  words: string;
}

/** Whether the page has written a text in several parts, such as "Send " and "50 €". */
function continues(node: Node, last: Text | undefined): boolean {
  let before = node.previousSibling;
  while (before?.nodeType === Node.COMMENT_NODE) before = before.previousSibling;
  return before?.nodeType === Node.TEXT_NODE && before === last?.node;
}

/** Lists what a person sees of some nodes. The values and labels of fields are read apart from it. */
export function listTexts(
  nodes: Node[],
  pressed: Element,
  leavesOut: (node: Node) => boolean = () => false,
): Text[] {
  const texts: Text[] = [];
  const read = (node: Node): void => {
    if (node === pressed) texts.push({ node, words: PRESSED });
    else if (leavesOut(node)) return;
    else if (node.nodeType === Node.TEXT_NODE) {
      const start = continues(node, texts.at(-1)) ? texts.pop()?.words : '';
      texts.push({ node, words: `${start}${node.nodeValue}` });
    } else if (node.nodeType === Node.ELEMENT_NODE) readElement(node as Element);
  };
  const readElement = (one: Element): void => {
    if (one.matches('script, style, noscript') || isField(one) || isHidden(one)) return;
    const isLabel = one.localName === 'label' && (one as HTMLLabelElement).control;
    if (isLabel) return;
    const parts =
      one.localName === 'slot'
        ? (one as HTMLSlotElement).assignedNodes({ flatten: true })
        : one.matches('textarea')
          ? []
          : [...(one.shadowRoot ?? one).childNodes];
    const start = texts.length;
    parts.forEach(read);
    const hasWords = texts.slice(start).some(({ words }) => /[\p{L}\p{N}\uE000]/u.test(words));
    const name = hasWords ? '' : getDrawnName(one);
    if (name) texts.splice(start, texts.length, { node: one, words: name });
  };
  nodes.forEach(read);
  return texts
    .map(({ node, words }) => ({ node, words: normalizeSpaces(words) }))
    .filter(({ words }) => words !== '');
}

/** Returns each text on a line of its own, with one that says where the pressed element is. */
export const listPlace = (texts: Text[]): string => texts.map(({ words }) => words).join('\n');

const removePressed = (texts: Text[]): Text[] => texts.filter(({ words }) => words !== PRESSED);

export const joinTexts = (texts: Text[], separator = ' '): string =>
  removePressed(texts)
    .map(({ words }) => words)
    .join(separator);

function listLines(node: Node): DOMRect[] {
  const range = document.createRange();
  range.selectNode(node);
  return [...range.getClientRects()];
}

/** Like `joinTexts()`, but what stands below something else begins a new line. */
export const joinLines = (texts: Text[]): string =>
  removePressed(texts)
    .map(({ node, words }, index, all) => {
      const last = index > 0 ? listLines((all[index - 1] as Text).node).at(-1) : undefined;
      const isBelow = last !== undefined && (listLines(node)[0]?.top ?? 0) >= last.bottom - 1;
      return `${isBelow ? '\n' : ' '}${words}`;
    })
    .join('')
    .trim();
