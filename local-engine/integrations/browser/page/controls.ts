import { getParent, getText, isInside, normalizeSpaces } from './dom';

const buttons = 'button, input, select, textarea, summary, [role=button], [role=menuitem]';
export const controls = `a[href], [onclick], ${buttons}`;

export const isButton = (one: Element): boolean =>
  !one.matches('select, textarea') &&
  (!one.matches('input') || /^(submit|button|image|reset)$/.test((one as HTMLInputElement).type));

/** Whether it only does something. Others hold what is chosen, such as a day, or a name that can be removed. */
export const isCommand = (one: Element): boolean =>
  one.matches(buttons) &&
  !one.matches('[role=combobox]:not(input), [aria-haspopup=listbox], [aria-haspopup=dialog]') &&
  !one.querySelector(buttons);

/**
 * Returns the element that reacts to the click: the nearest control, else the outermost element
 * with a pointer cursor.
 */
export function findPressed(from: Element): Element {
  let pointerElement: Element | null = null;
  for (let one: Element | null = from; one; one = getParent(one)) {
    if (one.localName === 'label') return (one as HTMLLabelElement).control ?? one;
    if (one.matches(controls)) return one;
    if (getComputedStyle(one).cursor === 'pointer') pointerElement = one;
  }
  return pointerElement ?? from;
}

/** A click reaches what lies in the middle of an element, such as a button in an entry. */
export function findClicked(element: Element): Element {
  (element as Element & { scrollIntoViewIfNeeded(): void }).scrollIntoViewIfNeeded();
  const { left = 0, right = 0, top = 0, bottom = 0 } = element.getClientRects()[0] ?? {};
  const x = (Math.max(left, 0) + Math.min(right, innerWidth)) / 2;
  const y = (Math.max(top, 0) + Math.min(bottom, innerHeight)) / 2;
  let clicked: Element | null = null;
  let root: DocumentOrShadowRoot | null = document;
  while (root) {
    const inner: Element | null = root.elementFromPoint(x, y);
    root = inner === clicked ? null : (inner?.shadowRoot ?? null);
    clicked = inner ?? clicked;
  }
  return clicked && isInside(clicked, element) ? clicked : element;
}

export function findLabels(one: Element): string[] {
  // The maximum length of a label. A clickable box with a longer text is a card to read, whose
  // text may contain words such as "buy".
  const maxLength = one.matches(controls) ? 300 : 80;
  // The name of a button can end with the title of what it deletes.
  const isNamed = one.matches(controls) && !one.matches('a');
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
    .filter((text) => text !== '' && (isNamed || text.length <= maxLength))
    .map((text) => text.slice(0, maxLength));
}
