import { getParent, getText, isBefore, listAll } from './dom';

const marks = new Set(['selected', 'active', 'chosen', 'checked', 'current', 'picked']);
/** A time, a day, a size or a number of guests is shorter than an entry of a list. */
const MAX_LENGTH = 20;

/** Whether a class such as "is-active", "slotChosen" or "on" says that something is chosen. */
function saysChosen(name: string): boolean {
  const words = name
    .replace(/(?<=[a-z])(?=[A-Z])/g, '-')
    .toLowerCase()
    .split(/[^a-z]/);
  return name === 'on' || (words.some((word) => marks.has(word)) && !words.includes('not'));
}

const listClasses = (boxes: Element[]): string[] => boxes.flatMap((one) => [...one.classList]);

/** Returns a button and the boxes that hold nothing else, the largest last. */
function listOwnBoxes(button: Element): [Element, ...Element[]] {
  const parent = getParent(button);
  return parent?.childElementCount === 1 ? [button, ...listOwnBoxes(parent)] : [button];
}

function listNeighbours(button: Element): Element[] {
  const item = listOwnBoxes(button).at(-1) as Element;
  return [item.previousElementSibling, item.nextElementSibling].filter(
    (one) => one !== null && one.localName === item.localName,
  ) as Element[];
}

/** Whether a button has a class that says that it is chosen, and the ones beside it do not. */
function isMarked(button: Element): boolean {
  const names = listClasses(listOwnBoxes(button)).filter(saysChosen);
  const others = listNeighbours(button);
  const plain = others.flatMap((one) => listClasses([one, ...one.querySelectorAll('*')]));
  return others.length > 0 && names.some((name) => !plain.includes(name));
}

/** Whether a button only counts what it shows, such as "Unread 3" beside "All". Sizes stand beside others. */
export const isCounter = (button: Element): boolean =>
  button.matches('button, [role=button], [role=tab]') &&
  /^\p{L}\D*\d+\)?$/u.test(getText(button)) &&
  listNeighbours(button).length > 0 &&
  !listNeighbours(button).some((one) => /\d/.test(getText(one)));

/** Whether it is chosen, as far as its page says so for screen readers, else by its look. */
const isChosen = (one: Element): boolean =>
  (one.ariaChecked ?? one.ariaPressed ?? one.ariaSelected ?? String(isMarked(one))) === 'true';

/** Lists the buttons above a control that show what was chosen with them, such as "19:30". */
export const listChosenButtons = (control: Element): Element[] =>
  listAll('button, [role=button], [role=radio], td:not(:has(button))').filter((one) => {
    if (!isBefore(one, control) || !isChosen(one) || !one.checkVisibility()) return false;
    const text = getText(one);
    return /\d/.test(text) && text.length <= MAX_LENGTH && !isCounter(one);
  });
