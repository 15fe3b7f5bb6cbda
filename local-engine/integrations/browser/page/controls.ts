import {
  getParent,
  getText,
  isInside,
  listAll,
  listBoxes,
  listLabelledBy,
  normalizeSpaces,
} from './dom';

const buttons = 'button, input, select, textarea, summary, [role=button], [role=menuitem]';
export const controls = `a[href], [onclick], ${buttons}`;

export const isButton = (one: Element): boolean =>
  !one.matches('select, textarea') &&
  (!one.matches('input') || /^(submit|button|image|reset)$/.test((one as HTMLInputElement).type));

/** Names, dates and files have capitals or signs further on: "Eve Black", "5 January", "passport.pdf". */
const name = /[\p{L}\p{N}\p{P}]\s\p{Lu}\p{Ll}|\S[.@]\p{L}|\d[:/-]\d/u;
const opensChoice = '[aria-expanded], [aria-haspopup], [role=combobox]';

/** How many names can stand before the field for the next one. */
const MAX_NAMES = 50;

/** Whether a sentence goes on behind a button, as in "Eve wants to join", or a field for more of its kind follows. */
function isContinued(one: Element): boolean {
  let next = one.nextElementSibling;
  for (let count = 0; count < MAX_NAMES && next?.matches(buttons) && isButton(next); count += 1)
    next = next.nextElementSibling;
  const isText = one.nextSibling instanceof Text && normalizeSpaces(one.nextSibling.data) !== '';
  const words = isText ? normalizeSpaces((one.nextSibling as Text).data) : getText(next);
  return next?.matches('input') === true || /^[\p{Ll}\p{Lo}]/u.test(words);
}

/** Whether a picture stands behind the words of a button, which opens a list or removes them. */
function endsWithPicture(one: Element): boolean {
  const last = one.lastElementChild;
  return (
    last?.matches('svg, img, :has(svg, img)') === true &&
    getText(last) === '' &&
    !last.nextSibling?.nodeValue?.trim()
  );
}

/**
 * Whether a button only says what it does, such as "Cancel". The words of others belong to what is
 * said or filled in: who gets it, a file, or what has been chosen.
 */
export function isCommand(one: Element): boolean {
  if (!one.matches(buttons) || one.matches('[readonly]') || one.querySelector(buttons))
    return false;
  const words = getText(one);
  if (!/[\p{L}\p{N}]/u.test(words)) return !name.test(one.ariaLabel ?? '');
  return !(
    one.matches(opensChoice) ||
    name.test(words) ||
    endsWithPicture(one) ||
    isContinued(one)
  );
}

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
  const boxes = listBoxes(element);
  const places = boxes.map((box) => [box, box.scrollTop, box.scrollLeft] as const);
  // A wheel tells its page what it has scrolled to.
  if (boxes.every((box) => getComputedStyle(box).scrollSnapType === 'none'))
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
  // Scrolling can choose something, or load more.
  for (const [box, top, left] of places)
    if (box.scrollTop !== top) box.scrollTo({ top, left, behavior: 'instant' });
  return clicked && isInside(clicked, element) ? clicked : element;
}

export function findLabels(one: Element): string[] {
  // The maximum length of a label. A clickable box with a longer text is a card to read, whose
  // text may contain words such as "buy".
  const maxLength = one.matches(controls) ? 300 : 80;
  // The name of a button can end with the title of what it deletes.
  const isNamed = one.matches(controls) && !one.matches('a');
  // A letter in a list can have buttons of its own, such as "Delete", which are pressed apart from it.
  const inner = [...one.querySelectorAll(buttons)].filter(
    (other) => getComputedStyle(other).pointerEvents !== 'none',
  );
  const pictures = [...one.querySelectorAll('[alt], [aria-label], [title], svg title')].filter(
    (part) => !inner.some((other) => isInside(part, other)),
  );
  return [
    inner.reduce((text, other) => text.replace(getText(other), ''), getText(one)),
    one.matches('input') ? (one as HTMLInputElement).value : '',
    ...[one, ...pictures].flatMap((part) => [
      ...['aria-label', 'title', 'alt'].map((name) => part.getAttribute(name)),
      part.localName === 'title' ? part.textContent : '',
    ]),
    ...listLabelledBy(one),
  ]
    .map(normalizeSpaces)
    .filter((text) => text !== '' && (isNamed || text.length <= maxLength))
    .map((text) => text.slice(0, maxLength));
}

/** Whether a label is all that can be seen of its tick or of what takes a file. */
function isDrawnLabel(one: Element): boolean {
  const { control = null } = one as HTMLLabelElement;
  return (
    control?.matches('[type=checkbox], [type=radio], [type=file]') === true &&
    !control.checkVisibility({ visibilityProperty: true })
  );
}

/** Returns what an option is called. Each day can have a group with the same times, for example. */
export const getOptionName = (one: Element): string =>
  [one.closest('optgroup')?.label, getText(one)].filter(Boolean).join(' – ');

/** Says what an element is where its page does not, since else a bot could not name and use it. */
export function addRoles(): void {
  for (const one of listAll('optgroup > option')) one.ariaLabel = getOptionName(one);
  // The days of a calendar and the seats of a hall are often cells, which the tree takes for texts.
  for (const one of listAll('button[role=gridcell]')) (one as HTMLElement).style.cursor = 'pointer';
  for (const one of listAll('summary, label, [contenteditable]')) {
    if (one.hasAttribute('role')) continue;
    if (one.matches('summary') || isDrawnLabel(one)) one.role = 'button';
    const isEditor =
      (one as HTMLElement).isContentEditable &&
      !(getParent(one) as HTMLElement | null)?.isContentEditable;
    if (isEditor) one.role = 'textbox';
  }
}
