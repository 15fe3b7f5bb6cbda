import type { Locator } from 'playwright-core';
import { evaluateIsolated } from './evaluateIsolated';
import { PAGE_TIMEOUT_MS } from './readPage';

/** A line of a page that names a price. */
export interface PriceLine {
  text: string;
  amounts: string[];
}

const currencyCodes = [...Intl.supportedValuesOf('currency'), 'BTC', 'ETH', 'USDT', 'USDC'];
const currencyNames =
  'руб(?:\\.|л\\p{L}+)?|р\\.|грн|тенге|zł|Kč|[Kk]r\\.?|Ft|lei|лв|Fr\\.|TL|Rp|Rs\\.?|[Ee]uros?|[Dd]ollars?|元|円|원';
const currency = `(?:[A-Z]{0,3}\\p{Sc}|(?:${currencyCodes.join('|')}|${currencyNames})(?!\\p{L}))`;
/**
 * Matches a number whose digits are grouped by punctuation or spaces, as in "1.000,00", "1 000" and
 * "12.–". All parts have a limit, because pages can contain endless numbers.
 */
const number =
  "(?<!\\d)\\d{1,20}(?:[.,'’٫٬]\\d{1,20}|\\s\\d{3}(?!\\d)){0,9}(?:[.,][-–—])?(?![.,]?\\d)";

const patterns = {
  amount: `(?<!\\p{L})${currency}\\s?${number}|${number}\\s?${currency}`,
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
    if (node instanceof HTMLInputElement)
      return /^(text|number|tel)$/.test(node.type) ? `\n${node.value}\n` : '';
    const children = node instanceof HTMLSelectElement ? [...node.selectedOptions] : null;
    const text = (children ?? listChildren(node))
      .map((child) => (child instanceof Text && visibility !== 'visible' ? '' : getText(child)))
      .join('');
    if (node instanceof HTMLFormElement || node.matches(`br, ${controls}`)) return `\n${text}\n`;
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
  const getLabel = (one: Element) => getText(one) || (one as HTMLInputElement).value;
  const sections = `form, section, dialog, article, [role=dialog]${mayOrder ? ', main' : ''}`;
  /**
   * Returns the part of the page around the control that names a price: its form or section, but
   * not the other products of a list. For an order it can be the whole page.
   */
  const findSection = (): Element | null => {
    let section = form && !form.contains(control) ? form : control;
    for (;;) {
      const parent: Element | null =
        Reflect.get(Node.prototype, 'parentElement', section) ??
        (section.getRootNode() as ShadowRoot).host;
      if (!parent) return mayOrder ? section : null;
      const isWhole =
        section.matches(sections) ||
        [...parent.querySelectorAll(controls)].some(
          (one) => one !== control && getLabel(one) === getLabel(control),
        );
      if (section !== control && isWhole && listLines(section).some((line) => has(line, amount)))
        return section;
      section = parent;
    }
  };

  const section = findSection();
  const lines = section ? listLines(section) : [];
  const found = lines.flatMap((line, index): PriceLine[] => {
    const amounts = line.match(amount);
    if (!amounts) return [];
    const before = lines[index - 1] ?? '';
    const isNamed = /\p{L}/u.test(line.replace(amount, '')) || has(before, amount);
    const text = isNamed || !before ? line : `${before.replace(/:$/, '')}: ${line}`;
    // A longer line is a text to read, of which only the amounts matter.
    return [{ text: text.length > 100 ? amounts.join(', ') : text, amounts }];
  });
  return found.filter(({ text }, index) => found.findIndex((one) => one.text === text) === index);
}

/**
 * Returns the prices in the form or section of a control. If it may order something and there are
 * none, the prices of the whole page count.
 */
export const readPrices = (control: Locator, mayOrder: boolean): Promise<PriceLine[]> =>
  evaluateIsolated(control, findPriceLines, { patterns, mayOrder }, { timeout: PAGE_TIMEOUT_MS });
