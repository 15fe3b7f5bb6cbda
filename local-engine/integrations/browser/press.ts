import type { ElementHandle, Locator, Page } from 'playwright-core';
import type { Deed } from './deeds';
import { evaluateIsolated } from './evaluateIsolated';
import { PAGE_TIMEOUT_MS } from './readPage';
import { getSite } from './requestEffect';
import {
  isClosingLabel,
  isConsentLabel,
  isOrderLabel,
  isReadOnlyLabel,
  isSensitiveLabel,
} from './sensitiveLabels';

/** For texts to the user, after secrets were hidden in the label. */
export const shortenLabel = (label: string): string => label.slice(0, 80);

/** What a click or Enter would do in a page, as far as the page shows it. */
export interface Press {
  label: string;
  /**
   * All labels of the control, with alternative texts of pictures and labels for screen readers.
   */
  labels: string[];
  /**
   * Links are treated with less care than buttons, because they usually only lead to a page to
   * read.
   */
  isLink: boolean;
  form: { isSearch: boolean; fields: FormField[] } | null;
  /** The field that Enter is pressed in, with its value, which is about to be replaced. */
  typedField: { name: string; value: string; isPassword: boolean; isSearch: boolean } | null;
  /** What a click chooses. Empty for a checkbox, whose value is only known afterwards. */
  choice: string | null;
  /** Whether the control only changes what is shown, such as the order of a list. */
  isViewOption: boolean;
  /** Whether a button only opens a menu, turns a page or sorts a table. */
  isOpener: boolean;
  /** Whether the control stands in a banner or dialog about cookies. */
  isAboutCookies: boolean;
  /**
   * The addresses of the sites that get the data: first the one that the form or link leads to,
   * then the one whose scripts run in the frame of the control.
   */
  receivers: string[];
}

export type FormField = [name: string, value: string];

interface PressOptions {
  /** Whether Enter is pressed in the field, and not the element clicked. */
  isTyped?: boolean;
  /** The press of the first link to this address inside the element. */
  linkTo?: string;
}

/** Runs inside the page, so it cannot use anything outside this function. */
export function describePress(
  start: Element,
  { isTyped = false, linkTo }: PressOptions,
): Press | null {
  const findLink = (root: Element | ShadowRoot): Element | null => {
    for (const one of root.querySelectorAll('*')) {
      if (one.matches('a[href]') && (one as HTMLAnchorElement).href === linkTo) return one;
      const inner = one.shadowRoot && findLink(one.shadowRoot);
      if (inner) return inner;
    }
    return null;
  };
  const element = linkTo === undefined ? start : findLink(start);
  if (!element) return null;
  // `form.elements` would be the field with the name "elements" if the form has one.
  const getProperty = <Name extends keyof HTMLFormElement>(
    one: Element,
    name: Name,
  ): HTMLFormElement[Name] => Reflect.get(HTMLFormElement.prototype, name, one);
  const getParent = (one: Element): Element | null =>
    getProperty(one, 'parentElement') ?? (one.getRootNode() as ShadowRoot).host ?? null;
  const controls = 'a[href], button, input, select, textarea, summary, [role=button], [onclick]';
  const choices =
    '[type=checkbox], [type=radio], [role=checkbox], [role=radio], [role=switch], [role=option], [aria-pressed]';
  /**
   * Returns the element that reacts to the click: the nearest control, else the outermost element
   * with a pointer cursor.
   */
  const findPressed = (from: Element): Element => {
    let pointerElement: Element | null = null;
    for (let one: Element | null = from; one; one = getParent(one)) {
      if (one.localName === 'label') return (one as HTMLLabelElement).control ?? one;
      if (one.matches(controls)) return one;
      if (getComputedStyle(one).cursor === 'pointer') pointerElement = one;
    }
    return pointerElement ?? from;
  };
  const normalizeSpaces = (text: string | null | undefined) =>
    (text ?? '').trim().replace(/\s+/g, ' ');
  // biome-ignore lint/performance/useDomNodeTextContent: `textContent` would include hidden text, which could misrepresent a button
  const getRawText = (one: Element | null) => (one as HTMLElement | null)?.innerText ?? '';
  const getText = (one: Element | null) => normalizeSpaces(getRawText(one));
  const isButton = (one: Element) =>
    !one.matches('select, textarea') &&
    (!one.matches('input') || /^(submit|button|image|reset)$/.test((one as HTMLInputElement).type));
  const findLabels = (one: Element): string[] => {
    // The maximum length of a label. A clickable box with a longer text is a card to read, whose
    // text may contain words such as "buy".
    const maxLength = one.matches(controls) ? 300 : 80;
    const labelledBy = (one.getAttribute('aria-labelledby') ?? '').split(/\s+/).filter(Boolean);
    const pictures = [...one.querySelectorAll('[alt], [aria-label], [title], svg title')];
    return [
      getText(one),
      one.matches('input') ? (one as HTMLInputElement).value : '',
      ...[one, ...pictures].flatMap((part) => [
        ...['aria-label', 'title', 'alt'].map((name) => part.getAttribute(name)),
        part.localName === 'title' ? part.textContent : '',
      ]),
      ...labelledBy.map((id) => getText(document.getElementById(id))),
    ]
      .map(normalizeSpaces)
      .filter((text) => text !== '' && text.length <= maxLength);
  };

  const pressed = isTyped ? element : findPressed(element);
  const { form = null, type } = pressed as HTMLInputElement;
  const controlsOfForm = form ? [...getProperty(form, 'elements')] : [];
  const inputs = controlsOfForm.filter(
    (one): one is HTMLInputElement =>
      /^(INPUT|SELECT|TEXTAREA)$/.test(one.tagName) &&
      !/^(hidden|submit|button|image|reset)$/.test((one as HTMLInputElement).type),
  );
  const texts = inputs.filter((one) => !/^(checkbox|radio|select-one|range)$/.test(one.type));
  // Such a form has one field for text, whatever its name, and a button that says "Search".
  const isSearchForm =
    texts.length === 1 &&
    controlsOfForm.some(
      (one) =>
        (one as HTMLInputElement).type === 'submit' &&
        /^(?:search|find|suchen?|finden|buscar|rechercher|найти|искать|поиск)$/i.test(
          getText(one) || (one as HTMLInputElement).value,
        ),
    );
  const isSearchField = (one: Element) =>
    one.matches('[type=search], [role=searchbox]') ||
    one.closest('[role=search], search') !== null ||
    /^(q|search|keywords?)$/i.test(one.getAttribute('name') ?? '') ||
    // "Search or add a label" may add one.
    ['aria-label', 'placeholder'].some((name) =>
      /^(?:search|filter|such|поиск|найти|искать)(?!.* (?:and|or|to|und|oder|и|или|чтобы) )/i.test(
        one.getAttribute(name) ?? '',
      ),
    ) ||
    (isSearchForm && one === texts[0]);
  // `method` is also "get" if the form does not set it, for example because a script sends the
  // data.
  const isSearch = form
    ? !inputs.some((one) => /^(password|file|email|tel)$/.test(one.type)) &&
      ((getProperty(form, 'method') === 'get' && form.hasAttribute('method')) ||
        (texts.length > 0 && texts.every(isSearchField)))
    : isSearchField(pressed);
  const groups = 'fieldset, form, aside, [role=group], [role=radiogroup]';
  const isViewOption = [pressed, pressed.closest(groups)].some((one) =>
    /(?<!as|con|re)sort(?!im)|filter|order.?by|per.?page|orden|trier|сорт|фильтр|показыв/i.test(
      [
        ...['aria-label', 'name', 'id', 'class'].map((name) => one?.getAttribute(name)),
        ...[...((one as HTMLInputElement | null)?.labels ?? [])].map((label) => label.textContent),
        one?.querySelector(':scope > legend')?.textContent,
      ].join(' '),
    ),
  );
  const isOpener =
    isButton(pressed) &&
    (pressed.matches('summary, [aria-expanded], [aria-haspopup], [aria-sort], [aria-sort] *') ||
      /paginat(?:ion|or)/i.test(pressed.closest('nav, ul, ol')?.className ?? ''));
  const banner = pressed.closest(
    ':is(dialog, [role=dialog], [id*=cookie i], [class*=cookie i], [id*=consent i], [class*=consent i]):not(html, body)',
  );
  // Many banners stand in a frame of their own.
  const bannerText = getText(banner ?? (window === window.top ? null : document.body));
  /** Returns the text around a control, without the control's own text, such as its options. */
  const getTextAround = (control: Element, node: Node): string => {
    if (node === control) return '';
    if (!node.contains(control))
      return node.nodeType === Node.TEXT_NODE ? (node.nodeValue ?? '') : getText(node as Element);
    return [...node.childNodes].map((child) => getTextAround(control, child)).join(' ');
  };
  const getFieldName = (one: HTMLInputElement): string => {
    const [label] = one.labels ?? [];
    const text = label && normalizeSpaces(getTextAround(one, label));
    return text || one.placeholder || one.name || one.ariaLabel || '';
  };
  const getValue = (one: HTMLInputElement): string => {
    const isNative = /^(checkbox|radio)$/.test(one.type);
    const isOff = isNative ? !one.checked : (one.ariaChecked ?? one.ariaSelected) === 'false';
    if (isOff || one.value === '') return '';
    if (one.type === 'password') return '••••';
    const options = (one as unknown as HTMLSelectElement).selectedOptions;
    if (options) return [...options].map(getText).join(', ');
    return one.matches('input, textarea') ? one.value : getRawText(one).trim();
  };
  const fields = inputs
    .filter((one) => !isTyped || one !== pressed)
    .map((one): FormField => [getFieldName(one), getValue(one)])
    .filter(([, value]) => value);
  // Enter presses the first submit button of the form.
  const button = isTyped
    ? controlsOfForm.find((one) => (one as HTMLInputElement).type === 'submit')
    : pressed;
  const labels = button && isButton(button) ? findLabels(button) : [];
  const label = isTyped ? normalizeSpaces(pressed.getAttribute('aria-label')) : labels[0];
  // With a method, a link sends a form.
  const buttonLinks =
    '[href^="#"], [href^="javascript:"], [role=button], [data-method], [data-turbo-method]';
  const isLink = pressed.matches(`a[href]:not(${buttonLinks}), [role=tab]`);
  const submitsForm = form !== null && (isTyped || /^(submit|image)$/.test(type));
  const getFormTarget = (): string => {
    if (button?.hasAttribute('formaction')) return (button as HTMLButtonElement).formAction;
    return form ? getProperty(form, 'action') : '';
  };
  const target = submitsForm ? getFormTarget() : isLink ? (pressed as HTMLAnchorElement).href : '';
  // A frame without an address of its own, such as `about:srcdoc`, belongs to the page around it.
  const origins = [location.origin, window.origin, ...location.ancestorOrigins];
  const frame = origins.find((origin) => origin !== 'null') ?? location.href;
  return {
    label: label ?? getText(pressed),
    labels,
    isLink,
    // Enter also submits without a form, for example in a chat.
    form: isTyped || submitsForm ? { isSearch, fields } : null,
    receivers: /^https?:/.test(target) ? [target, frame] : [frame],
    typedField: isTyped
      ? {
          name: getFieldName(pressed as HTMLInputElement),
          value: getValue(pressed as HTMLInputElement),
          isPassword: type === 'password',
          isSearch: isSearchField(pressed),
        }
      : null,
    choice: pressed.matches(choices) ? (pressed.role === 'option' ? getText(pressed) : '') : null,
    isViewOption,
    isOpener,
    isAboutCookies: /cookie|куки/i.test(bannerText),
  };
}

export function submitsData({ labels, isLink, form, typedField }: Press): boolean {
  // Some pages use a form for a button such as "Show more" or "Download".
  const isReading = form?.fields.length === 0 && !typedField && labels.some(isReadOnlyLabel);
  if (form && !form.isSearch && !isReading) return true;
  const kind = form ? 'search' : isLink ? 'link' : 'button';
  return labels.some((label) => isSensitiveLabel(label, kind));
}

/**
 * Returns whether a press that sends something may be an order. A button whose label does not say
 * what it sends may order too, unless it signs in.
 */
export function mayOrder({ labels, form, typedField }: Press): boolean {
  if (labels.some(isOrderLabel)) return true;
  const hasPassword = form?.fields.some(([, value]) => value === '••••') || typedField?.isPassword;
  const isUnclear = !labels.some((label) => isSensitiveLabel(label, 'button'));
  return isUnclear && !hasPassword && (typedField === null || labels.length > 0);
}

/** Returns what a press does, as far as the page shows it. */
export function getDeedKind(press: Press): Deed['kind'] {
  if (submitsData(press)) return 'press';
  if (press.choice !== null) return press.isViewOption ? 'look' : 'entry';
  const isLook = (label: string) =>
    isReadOnlyLabel(label) ||
    isClosingLabel(label) ||
    (press.isAboutCookies && isConsentLabel(label));
  const shows = press.form !== null || press.isLink || press.isOpener || press.labels.some(isLook);
  return shows ? 'look' : 'press';
}

/** Names the pressed control in a way that stays the same when the page is loaded again. */
export const nameControl = ({ labels, label, typedField }: Press, url: string): string =>
  [getSite(url), ...(labels.length > 0 ? labels : [shortenLabel(label) || typedField?.name])].join(
    ' ',
  );

/** Returns what a list sends for one of its options. */
export const readOptionValue = (list: Locator, label: string): Promise<string> =>
  evaluateIsolated(
    list,
    (element, wanted) =>
      [...((element as HTMLSelectElement).options ?? [])].find((one) => one.label === wanted)
        ?.value ?? '',
    label,
    { timeout: PAGE_TIMEOUT_MS },
  );

/** Returns whether the keys that move something would change a choice, such as that of a list. */
export async function isChoiceFocused(page: Page): Promise<boolean> {
  const choices = ['select', 'input', '[role]:not([role=button], [role=link])'];
  const selector = choices.map((one) => `${one}:focus`).join();
  const counts = page.frames().map((frame) => frame.locator(selector).count());
  return (await Promise.all(counts.map((count) => count.catch(() => 1)))).some(Boolean);
}

const read = (target: Locator, options: PressOptions): Promise<Press | null> =>
  evaluateIsolated(target, describePress, options, { timeout: PAGE_TIMEOUT_MS });

export const readPress = async (target: Locator, isTyped: boolean): Promise<Press> =>
  (await read(target, { isTyped })) as Press;

/** Returns what a click on a link to this address would do, or null if the page has none. */
export const readLinkPress = (page: Page, address: string): Promise<Press | null> =>
  read(page.locator('html'), { linkTo: address });

/**
 * Returns who gets the file that a page asks for. The field comes from a file chooser, so Playwright
 * evaluates it where the scripts of the page cannot change the result.
 */
export async function readFileReceivers(field: ElementHandle<Element>): Promise<string[]> {
  const press = await field.evaluate(describePress, { isTyped: true });
  return press?.receivers ?? [];
}
