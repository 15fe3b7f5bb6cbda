import type { ElementHandle, Locator } from 'playwright-core';
import { evaluateIsolated } from './evaluateIsolated';
import { PAGE_TIMEOUT_MS } from './readPage';
import { type PriceLine, type Prices, selectPrices } from './selectPrices';

const currencyCodes = [...Intl.supportedValuesOf('currency'), 'BTC', 'ETH', 'USDT', 'USDC'];
const currencyNames =
  'руб(?:\\.|л\\p{L}+)?|р\\.|грн|тенге|zł|Kč|[Kk]r\\.?|Ft|lei|лв|Fr\\.|TL|Rp|Rs\\.?|[Ee]uros?|[Dd]ollars?|元|円|원';
const currency = `(?:(?:(?<!\\p{L})[A-Z]{1,3})?\\p{Sc}|(?<!\\p{L})(?:${currencyCodes.join('|')}|${currencyNames})(?!\\p{L}))`;
/**
 * Matches a number whose digits are grouped by punctuation or spaces, as in "1.000,00", "1 000" and
 * "12.–". All parts have a limit, because pages can contain endless numbers.
 */
const number =
  "(?<!\\d)\\d{1,20}(?:[.,'’٫٬]\\d{1,20}|\\s\\d{3}(?!\\d)){0,9}(?:[.,][-–—])?(?![.,]?\\d)";

const patterns = {
  amount: `(?:${currency}\\s?${number}|${number}\\s?${currency})(?: ✓)?`,
  currency: `^${currency}$`,
  number: `^${number}$`,
};

/** Runs inside the page, so it cannot use anything outside this function. */
function findPriceLines(
  element: Element,
  { patterns, mayOrder }: { patterns: Record<string, string>; mayOrder: boolean },
): PriceLine[] {
  const [amount, currency, number] = ['amount', 'currency', 'number'].map(
    (name) => new RegExp(patterns[name] ?? '', 'gu'),
  ) as [RegExp, RegExp, RegExp];
  const has = (text: string, pattern: RegExp) => text.search(pattern) >= 0;
  const controls = 'a, button, input, [role=button]';
  /** Stands before cents that are written as small digits, without a point. */
  const centsMark = '\uE000';
  const frameMark = '\uE001';

  const listChildren = (node: Node): Node[] => {
    // A field with the name "childNodes" hides this property of its form.
    const children: NodeList = Reflect.get(Node.prototype, 'childNodes', node);
    if (node instanceof HTMLSlotElement && node.assignedNodes().length > 0)
      return node.assignedNodes();
    return [
      ...(node instanceof HTMLFormElement
        ? children
        : ((node as Element).shadowRoot?.childNodes ?? children)),
    ];
  };
  const readText = (node: Node): string => {
    if (node instanceof Text) return node.data.replace(/\s+/g, ' ');
    if (!(node instanceof Element)) return '';
    const style = getComputedStyle(node);
    const { display, visibility, fontSize, verticalAlign } = style;
    if (display === 'none') return '';
    if (node === element && node instanceof HTMLIFrameElement) return `\n${frameMark}\n`;
    if (node instanceof HTMLInputElement)
      return /^(text|number|tel|submit|button)$/.test(node.type) ? `\n${node.value}\n` : '';
    const children = node instanceof HTMLSelectElement ? [...node.selectedOptions] : null;
    const ownText = (children ?? listChildren(node))
      .map((child) => (child instanceof Text && visibility !== 'visible' ? '' : getText(child)))
      .join('');
    if (node instanceof HTMLFormElement) return `\n${ownText}\n`;
    const isChosen =
      node instanceof HTMLLabelElement
        ? (node.control as HTMLInputElement | null)?.checked
        : node.matches('[aria-checked=true], [aria-pressed=true], [aria-selected=true]');
    const text = isChosen
      ? ownText.replace(amount, (one) => `${one.replace(' ✓', '')} ✓`)
      : ownText;
    if (node.matches(`br, label, ${controls}`)) return `\n${text}\n`;
    const outerSize = node.parentElement && getComputedStyle(node.parentElement).fontSize;
    const isRaised =
      verticalAlign === 'super' || parseFloat(fontSize) < parseFloat(outerSize ?? '');
    if (isRaised && /^\d\d$/.test(text)) return centsMark + text;
    // An earlier price.
    if (style.textDecorationLine.includes('line-through')) return ` (${text}) `;
    if (display === 'table-cell') return ` ${text} `;
    return /^(inline|contents)/.test(display) ? text : `\n${text}\n`;
  };
  const texts = new Map<Node, string>();
  /** Returns the visible text, with a line for each block and each control. */
  const getText = (node: Node): string => {
    const text = texts.get(node) ?? readText(node);
    texts.set(node, text);
    return text;
  };
  const listLines = (node: Node): string[] => {
    const lines: string[] = [];
    const text = getText(node)
      .replace(/(?<=\d)\uE000/g, '.')
      .replaceAll(centsMark, '');
    for (const part of text.split('\n')) {
      const line = part.trim().replace(/\s+/g, ' ');
      const last = lines.at(-1) ?? '';
      // Some pages put the number and its currency into boxes of their own.
      const isSplit =
        (has(last, number) && has(line, currency)) || (has(last, currency) && has(line, number));
      if (isSplit) lines[lines.length - 1] = `${last} ${line}`;
      else if (line) lines.push(line);
    }
    return lines;
  };

  const control = element.closest(controls) ?? element;
  const { form } = control as HTMLButtonElement;
  const getParent = (one: Element): Element =>
    Reflect.get(Node.prototype, 'parentElement', one) ??
    (Node.prototype.getRootNode.call(one) as ShadowRoot).host;
  /** The boxes around the control, the innermost first. Its form can stand elsewhere. */
  const boxes: Element[] = [];
  const isOutside = form && !Node.prototype.contains.call(form, control);
  for (let box = isOutside ? form : getParent(control); box; box = getParent(box)) boxes.push(box);
  // A message is not about the prices of the whole page.
  const sections = 'form, section, dialog, article, [role=dialog]';
  const whole = boxes.findLast((box) => mayOrder || Element.prototype.matches.call(box, sections));
  if (!whole) return [];

  const lines = listLines(whole);
  const frame = lines.indexOf(frameMark);
  if (frame >= 0) lines.splice(frame, 1);
  const prices = new Map<Node, string[]>();
  const listPrices = (node: Node): string[] => {
    const found = prices.get(node) ?? listLines(node).filter((line) => has(line, amount));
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
    while (listPrices(box).length === 0 && !boxes.includes(getParent(box))) box = getParent(box);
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

/**
 * Returns the prices that belong to a button. If it may order something, they can stand anywhere in
 * the page, else only in its form or section.
 */
export async function readPrices(control: Locator, mayOrder: boolean): Promise<Prices> {
  const options = { timeout: PAGE_TIMEOUT_MS };
  const read = (target: Locator | ElementHandle) =>
    evaluateIsolated(target, findPriceLines, { patterns, mayOrder }, options);
  let lines = await read(control);
  // The button of a payment service often stands in a frame, and the price in the page around it.
  let frame = mayOrder ? await (await control.elementHandle(options))?.ownerFrame() : null;
  for (; frame?.parentFrame(); frame = frame.parentFrame()) {
    const around = await read(await frame.frameElement());
    const hasNear = lines.some(({ place }) => place === 'near');
    for (const line of around) if (hasNear && line.place === 'near') line.place = 'page';
    const [above, below] = [false, true].map((isBelow) =>
      around.filter(({ isBelowFrame }) => isBelowFrame === isBelow),
    ) as [PriceLine[], PriceLine[]];
    lines = [...above, ...lines, ...below];
  }
  return selectPrices(lines);
}
