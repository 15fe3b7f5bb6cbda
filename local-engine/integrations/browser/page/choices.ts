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

/** Whether a button has a class that says that it is chosen, and the ones beside it do not. */
function isMarked(button: Element): boolean {
  const boxes = [button];
  let item = button;
  for (let box = getParent(item); box?.childElementCount === 1; box = getParent(box)) {
    boxes.push(box);
    item = box;
  }
  const names = listClasses(boxes).filter(saysChosen);
  const others = [item.previousElementSibling, item.nextElementSibling].filter(
    (one) => one?.localName === item.localName,
  ) as Element[];
  const plain = others.flatMap((one) => listClasses([one, ...one.querySelectorAll('*')]));
  return others.length > 0 && names.some((name) => !plain.includes(name));
}

/** Whether it is chosen, as far as its page says so for screen readers, else by its look. */
const isChosen = (one: Element): boolean =>
  (one.ariaChecked ?? one.ariaPressed ?? one.ariaSelected ?? String(isMarked(one))) === 'true';

/** Lists the buttons above a control that show what was chosen with them, such as "19:30". */
export const listChosenButtons = (control: Element): Element[] =>
  listAll('button, [role=button], [role=radio], td:not(:has(button))').filter((one) => {
    if (!isBefore(one, control) || !isChosen(one) || !one.checkVisibility()) return false;
    const text = getText(one);
    return /\d/.test(text) && text.length <= MAX_LENGTH;
  });
