import type { Locator } from 'playwright-core';
import { saysItBinds, saysItReads } from './bindingWords';
import { ANSWERS_WITHIN } from './readPage';

/** What a press in a page would set off, as far as the page shows it. */
export interface Press {
  /** What stands on the button. */
  label: string;
  /** All that it says of itself: also names for those who cannot see it, and pictures. */
  words: string[];
  /** Whether it leads to another page, which usually only reads. */
  isLink: boolean;
  /** The form that it would send. */
  form: { isSearch: boolean; fields: [label: string, value: string][] } | null;
}

/** Runs in the page, so it uses nothing from outside. */
function describePress(element: Element, isTyped: boolean): Press {
  const parentOf = (one: Element): Element | null =>
    one.parentElement ?? (one.getRootNode() as ShadowRoot).host ?? null;
  const controls = 'a[href], button, input, select, textarea, summary, [role=button], [onclick]';
  /** What reacts to the press: the nearest control, else the outermost part that shows a hand. */
  const findPressed = (from: Element): Element => {
    let hand: Element | null = null;
    for (let one: Element | null = from; one; one = parentOf(one)) {
      if (one.localName === 'label') return (one as HTMLLabelElement).control ?? one;
      if (one.matches(controls)) return one;
      if (getComputedStyle(one).cursor === 'pointer') hand = one;
    }
    return hand ?? from;
  };
  const plain = (text: string | null | undefined) => (text ?? '').trim().replace(/\s+/g, ' ');
  // biome-ignore lint/performance/useDomNodeTextContent: hidden words could lie about a button
  const textOf = (one: Element | null) => plain((one as HTMLElement | null)?.innerText);
  const isButton = (one: Element) =>
    !one.matches('select, textarea') &&
    (!one.matches('input') || /^(submit|button|image|reset)$/.test((one as HTMLInputElement).type));
  const wordsOf = (one: Element): string[] => {
    // A box with more words is a card to read, in which something else may be for sale.
    const longest = one.matches(controls) ? 300 : 80;
    const named = (one.getAttribute('aria-labelledby') ?? '').split(/\s+/).filter(Boolean);
    const pictures = [...one.querySelectorAll('[alt], [aria-label], [title], svg title')];
    return [
      textOf(one),
      one.matches('input') ? (one as HTMLInputElement).value : '',
      ...[one, ...pictures].flatMap((part) => [
        ...['aria-label', 'title', 'alt'].map((name) => part.getAttribute(name)),
        part.localName === 'title' ? part.textContent : '',
      ]),
      ...named.map((id) => textOf(document.getElementById(id))),
    ]
      .map(plain)
      .filter((text) => text !== '' && text.length <= longest);
  };

  const pressed = isTyped ? element : findPressed(element);
  const { form = null, type } = pressed as HTMLInputElement;
  const inputs = [...(form?.elements ?? [])].filter(
    (one): one is HTMLInputElement =>
      /^(INPUT|SELECT|TEXTAREA)$/.test(one.tagName) &&
      !/^(hidden|submit|button|image|reset)$/.test((one as HTMLInputElement).type),
  );
  const isForSearch = (one: Element) =>
    one.matches('[type=search], [role=searchbox], [role=combobox]') ||
    one.closest('[role=search], search') !== null ||
    /^(q|query|search|s|text|keywords?|term)$/i.test(one.getAttribute('name') ?? '');
  // Forms that a script sends look as if they were a search, so they must look like one in full.
  const isSearch = form
    ? form.method === 'get' &&
      !inputs.some((one) => /^(password|file|email|tel)$/.test(one.type)) &&
      (form.hasAttribute('method') || inputs.some(isForSearch))
    : isForSearch(pressed);
  const fields = inputs
    .filter((one) => one.value && (!/^(checkbox|radio)$/.test(one.type) || one.checked))
    .map((one): [string, string] => {
      const name = textOf(one.labels?.[0] ?? null) || one.placeholder || one.name;
      if (one.type === 'password') return [name, '••••'];
      const chosen = (one as unknown as HTMLSelectElement).selectedOptions?.[0];
      return [name, (chosen ? textOf(chosen) : one.value).slice(0, 1500)];
    });
  // Enter presses the first button of the form, whatever field it was typed into.
  const button = isTyped
    ? [...(form?.elements ?? [])].find((one) => (one as HTMLInputElement).type === 'submit')
    : pressed;
  const words = button && isButton(button) ? wordsOf(button) : [];
  const label = isTyped ? plain(pressed.getAttribute('aria-label')) : words[0];
  return {
    label: (label ?? textOf(pressed)).slice(0, 80),
    words,
    isLink: pressed.matches('a[href]:not([href^="#"], [href^="javascript:"], [role=button])'),
    // Enter sends even where there is no form, as in a chat.
    form: isTyped || (form && /^(submit|image)$/.test(type)) ? { isSearch, fields } : null,
  };
}

/** Whether a press sends something away instead of only showing more. */
export function sendsAway({ words, isLink, form }: Press): boolean {
  if (form && !form.isSearch) return true;
  const kind = form ? 'search' : isLink ? 'link' : 'button';
  return words.some((label) => saysItBinds(label, kind));
}

/** What may follow a press, by what it says of itself: more to read in the same page, another page, or
 * anything. */
export type Sequel = 'more' | 'page' | 'anything';

export function sequelOf(press: Press): Sequel {
  if (sendsAway(press)) return 'anything';
  if (press.form !== null || press.words.some(saysItReads)) return 'more';
  return press.isLink ? 'page' : 'anything';
}

/** Whether a field only chooses how something is shown, such as the order of a list. */
export const choosesView = (field: Locator): Promise<boolean> =>
  field.evaluate(
    (element) => {
      const { labels, name, id } = element as HTMLSelectElement;
      const words = [...(labels ?? [])].map(({ textContent }) => textContent);
      return /sort|filter|order.?by|per.?page|orden|trier|сорт|фильтр|показыв/i.test(
        [...words, element.getAttribute('aria-label'), name, id].join(' '),
      );
    },
    undefined,
    { timeout: ANSWERS_WITHIN },
  );

export const readPress = (target: Locator, isTyped: boolean): Promise<Press> =>
  target.evaluate(describePress, isTyped, { timeout: ANSWERS_WITHIN });
