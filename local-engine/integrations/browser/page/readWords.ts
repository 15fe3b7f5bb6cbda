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
  if (one.matches('input')) return (one as HTMLInputElement).value;
  return (one.matches(`[role=img], ${controls}`) && one.ariaLabel) || '';
}

const isField = (one: Element): boolean =>
  one.matches('select, textarea, [contenteditable], input:not([type=submit], [type=button])');

/** Reads what a person sees of some nodes. The values and labels of fields are read apart from it. */
export function readWords(
  nodes: Node[],
  pressed: Element,
  leavesOut: (node: Node) => boolean = () => false,
): string {
  const read = (node: Node): string => {
    if (node === pressed) return PRESSED;
    if (leavesOut(node)) return '';
    if (node.nodeType === Node.TEXT_NODE) return node.nodeValue ?? '';
    if (node.nodeType !== Node.ELEMENT_NODE) return '';
    const one = node as Element;
    if (one.matches('script, style, noscript') || isField(one) || isHidden(one)) return '';
    const isLabel = one.localName === 'label' && (one as HTMLLabelElement).control;
    if (isLabel) return '';
    const parts =
      one.localName === 'slot'
        ? (one as HTMLSlotElement).assignedNodes({ flatten: true })
        : [...(one.shadowRoot ?? one).childNodes];
    const words = parts.map(read).join(' ');
    return /[\p{L}\p{N}\uE000]/u.test(words) ? words : getDrawnName(one) || words;
  };
  return normalizeSpaces(nodes.map(read).join(' '));
}
