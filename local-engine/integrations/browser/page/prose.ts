import { isCommand } from './controls';
import { isInside, listBoxes } from './dom';
import { dialogs } from './layers';
import { joinTexts, listTexts } from './listTexts';

/** Whether it lies over the page, as notes about cookies do, or offers something else that can be done. */
const isApart = (one: Element): boolean =>
  one.matches(`a[href], ${dialogs}`) ||
  isCommand(one) ||
  getComputedStyle(one).position === 'fixed';

/** Returns what the page or the dialog with an element says in words of its own, besides links and buttons. */
export function readProse(element: Element): string {
  const box = listBoxes(element).find((one) => one.matches(dialogs)) ?? document.body;
  const isOther = (node: Node) =>
    node instanceof Element && !isInside(element, node) && isApart(node);
  return joinTexts(listTexts([box], element, isOther), '\n');
}
