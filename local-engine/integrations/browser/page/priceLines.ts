import type { PriceLine } from '../selectPrices';
import { amount, currency, has } from './amounts';
import { getParent, isInside, listBoxes } from './dom';
import { listWithLabels } from './fields';
import { frameMark, LineReader } from './pageLines';

const controls = 'a, button, input, [role=button]';

/** Lists the boxes around a control, the innermost first. Its form can stand elsewhere. */
function listPriceBoxes(control: Element): Element[] {
  const { form } = control as HTMLButtonElement;
  return form && !isInside(control, form) ? [form, ...listBoxes(form)] : listBoxes(control);
}

/**
 * Lists the lines with prices around a button, and says where they stand. Fields that are filled in say
 * themselves what they hold.
 */
export function findPriceLines(
  element: Element,
  { mayOrder, writtenIds }: { mayOrder: boolean; writtenIds: string[] },
): PriceLine[] {
  const control = element.closest(controls) ?? element;
  const boxes = listPriceBoxes(control);
  // A message is not about the prices of the whole page.
  const sections = 'form, section, dialog, article, [role=dialog]';
  const whole = boxes.findLast((box) => mayOrder || Element.prototype.matches.call(box, sections));
  if (!whole) return [];

  const reader = new LineReader(element, listWithLabels(writtenIds));
  const lines = reader.list(whole);
  const frame = lines.indexOf(frameMark);
  if (frame >= 0) lines.splice(frame, 1);
  const prices = new Map<Node, string[]>();
  const listPrices = (node: Node): string[] => {
    const found = prices.get(node) ?? reader.list(node).filter((line) => has(line, amount));
    prices.set(node, found);
    return found;
  };
  /** By the text of the line. */
  const places = new Map<string, PriceLine['place']>();
  const setPlace = (node: Node, place: PriceLine['place']) => {
    for (const line of listPrices(node)) if (!places.has(line)) places.set(line, place);
  };
  setPlace(control, 'button');
  const rest = new Set(listPrices(whole).filter((line) => !places.has(line)));
  const near = boxes.find((box) => listPrices(box).some((line) => rest.has(line)));
  if (near) setPlace(near, 'near');
  for (const other of Element.prototype.querySelectorAll.call(whole, controls)) {
    let box = other;
    const getNext = () => getParent(box) as Element;
    while (listPrices(box).length === 0 && !boxes.includes(getNext())) box = getNext();
    // A box with more prices is a cart or a bill, and not a product.
    if (other !== control && listPrices(box).length <= 2) setPlace(box, 'others');
  }

  return lines.flatMap((line, index): PriceLine[] => {
    const amounts = line.match(amount);
    if (!amounts) return [];
    const above = lines.slice(Math.max(0, index - 2), index).filter((one) => !has(one, amount));
    const before = lines[index - 1] ?? '';
    const words = line.replace(amount, '').trim();
    const isNamed = (/\p{L}/u.test(words) && !has(words, currency)) || has(before, amount);
    const text = isNamed || !before ? line : `${before.replace(/:$/, '')}: ${line}`;
    const label = isNamed ? line : [...above, line].join(' ');
    const isBelowFrame = frame >= 0 && index >= frame;
    return [{ text, label, amounts, place: places.get(line) ?? 'page', isBelowFrame }];
  });
}
