import type { Locator } from 'playwright-core';
import { PAGE_TIMEOUT_MS } from './readPage';
import { isReadOnlyLabel, isSensitiveLabel } from './sensitiveLabels';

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
  /** The field that Enter is pressed in. Its value is about to be replaced. */
  typedField: { name: string; isPassword: boolean } | null;
}

type FormField = [name: string, value: string];

/** Runs inside the page, so it cannot use anything outside this function. */
function describePress(element: Element, isTyped: boolean): Press {
  const getParent = (one: Element): Element | null =>
    one.parentElement ?? (one.getRootNode() as ShadowRoot).host ?? null;
  const controls = 'a[href], button, input, select, textarea, summary, [role=button], [onclick]';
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
  const getText = (one: Element | null) => normalizeSpaces((one as HTMLElement | null)?.innerText);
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
  const inputs = [...(form?.elements ?? [])].filter(
    (one): one is HTMLInputElement =>
      /^(INPUT|SELECT|TEXTAREA)$/.test(one.tagName) &&
      !/^(hidden|submit|button|image|reset)$/.test((one as HTMLInputElement).type),
  );
  const isSearchField = (one: Element) =>
    one.matches('[type=search], [role=searchbox], [role=combobox]') ||
    one.closest('[role=search], search') !== null ||
    /^(q|query|search|s|text|keywords?|term)$/i.test(one.getAttribute('name') ?? '');
  // `method` is also "get" if the form does not set it, for example because a script sends the
  // data. Such a form must have a search field to count as a search.
  const isSearch = form
    ? form.method === 'get' &&
      !inputs.some((one) => /^(password|file|email|tel)$/.test(one.type)) &&
      (form.hasAttribute('method') || inputs.some(isSearchField))
    : isSearchField(pressed);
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
    return text || one.placeholder || one.name || '';
  };
  const fields = inputs
    .filter((one) => one.value && (!/^(checkbox|radio)$/.test(one.type) || one.checked))
    .filter((one) => !isTyped || one !== pressed)
    .map((one): FormField => {
      if (one.type === 'password') return [getFieldName(one), '••••'];
      const options = (one as unknown as HTMLSelectElement).selectedOptions;
      return [getFieldName(one), options ? [...options].map(getText).join(', ') : one.value];
    });
  // Enter presses the first submit button of the form.
  const button = isTyped
    ? [...(form?.elements ?? [])].find((one) => (one as HTMLInputElement).type === 'submit')
    : pressed;
  const labels = button && isButton(button) ? findLabels(button) : [];
  const label = isTyped ? normalizeSpaces(pressed.getAttribute('aria-label')) : labels[0];
  return {
    label: (label ?? getText(pressed)).slice(0, 80),
    labels,
    isLink: pressed.matches('a[href]:not([href^="#"], [href^="javascript:"], [role=button])'),
    // Enter also submits without a form, for example in a chat.
    form: isTyped || (form && /^(submit|image)$/.test(type)) ? { isSearch, fields } : null,
    typedField: isTyped
      ? {
          name: getFieldName(pressed as HTMLInputElement),
          isPassword: type === 'password',
        }
      : null,
  };
}

export function submitsData({ labels, isLink, form }: Press): boolean {
  if (form && !form.isSearch) return true;
  const kind = form ? 'search' : isLink ? 'link' : 'button';
  return labels.some((label) => isSensitiveLabel(label, kind));
}

/** What may follow a press: more content in the same page, another page, or anything. */
export type PressOutcome = 'more' | 'page' | 'anything';

export function predictOutcome(press: Press): PressOutcome {
  if (submitsData(press)) return 'anything';
  if (press.form !== null || press.labels.some(isReadOnlyLabel)) return 'more';
  return press.isLink ? 'page' : 'anything';
}

/**
 * Returns whether a field only changes how something is shown, such as the sort order of a list.
 */
export const isViewOption = (field: Locator): Promise<boolean> =>
  field.evaluate(
    (element) => {
      const { labels, name, id } = element as HTMLSelectElement;
      const texts = [...(labels ?? [])].map(({ textContent }) => textContent);
      return /sort|filter|order.?by|per.?page|orden|trier|сорт|фильтр|показыв/i.test(
        [...texts, element.getAttribute('aria-label'), name, id].join(' '),
      );
    },
    undefined,
    { timeout: PAGE_TIMEOUT_MS },
  );

export const readPress = (target: Locator, isTyped: boolean): Promise<Press> =>
  target.evaluate(describePress, isTyped, { timeout: PAGE_TIMEOUT_MS });
