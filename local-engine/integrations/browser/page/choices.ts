import { getParent, getText, isBefore, listAll, listBoxes } from './dom';

const marks = new Set(['selected', 'active', 'chosen', 'checked', 'current', 'picked']);
/** A time, a day, a size or a number of guests is shorter than an entry of a list. */
const MAX_LENGTH = 20;
/** How much more a chosen entry stands out than the others, as a sum of red, green and blue. */
const MIN_DIFFERENCE = 12;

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
export function listOwnBoxes(button: Element): [Element, ...Element[]] {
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

const shortChoices = 'button, [role=button], [role=radio], [role=tab], td:not(:has(button))';

/**
 * Whether it is one such as "19:30", "14" or "42 EU". The words of other buttons mostly say what they do, apart
 * from tabs, whose numbers mostly count.
 */
export function isShortChoice(one: Element): boolean {
  const text = getText(one);
  const isNamed = /\d/.test(text) !== one.matches('[role=tab]');
  return (
    one.matches(shortChoices) &&
    isNamed &&
    text !== '' &&
    text.length <= MAX_LENGTH &&
    !isCounter(one)
  );
}

/** Lists the buttons above a control that show what was chosen with them. */
export const listChosenButtons = (control: Element): Element[] =>
  listAll(shortChoices).filter(
    (one) => isBefore(one, control) && isChosen(one) && one.checkVisibility() && isShortChoice(one),
  );

type Colour = [red: number, green: number, blue: number, opacity: number];
const colours = new Map<string, Colour>();

/** Reads a colour in whatever notation the page has written it. */
function readColour(text: string): Colour {
  const known = colours.get(text);
  if (known) return known;
  const canvas = new OffscreenCanvas(1, 1).getContext('2d', {
    willReadFrequently: true,
  }) as OffscreenCanvasRenderingContext2D;
  canvas.fillStyle = text;
  canvas.fillRect(0, 0, 1, 1);
  const [red = 0, green = 0, blue = 0, opacity = 0] = canvas.getImageData(0, 0, 1, 1).data;
  const colour: Colour = [red, green, blue, opacity / 255];
  colours.set(text, colour);
  return colour;
}

/** Returns how much a colour differs from the one on which it lies. */
function compareColour(text: string, under: Colour): number {
  const [red, green, blue, opacity] = readColour(text);
  const parts = [red, green, blue].map((part, at) => Math.abs(part - (under[at] ?? 0)));
  return opacity * parts.reduce((sum, part) => sum + part, 0);
}

/** Returns an element and what it only wraps, whose colour is also its own. A row of a table is drawn by its cells. */
function listLayers(one: Element): Element[] {
  const inner = one.childElementCount === 1 || one.matches('tr') ? one.firstElementChild : null;
  return inner ? [one, ...listLayers(inner)] : [one];
}

/** Returns how much an entry stands out from its list. In a long one, new entries are bold, and lines lie between all. */
function readStrength(one: Element, under: Colour, isShort: boolean): number {
  return Math.max(
    ...listLayers(one).map((layer) => {
      const { backgroundColor, borderBottomColor, borderBottomWidth, fontWeight } =
        getComputedStyle(layer);
      const border = borderBottomWidth === '0px' ? 0 : compareColour(borderBottomColor, under);
      const background = compareColour(backgroundColor, under);
      return isShort ? background + border + Number(fontWeight) / 10 : background;
    }),
  );
}

/**
 * Lists what looks chosen among an entry, in which a row was pressed, and those beside it. The mouse changes how the entry looks on which it
 * rests, which only counts if that was pressed itself.
 */
export function listMarked(entry: Element, row: Element): Element[] {
  const isPressed = getText(row) === getText(entry);
  const isShort = isShortChoice(row);
  const list = getParent(entry);
  const entries = [...(list?.shadowRoot ?? list ?? entry).children].filter(
    (one) =>
      one.localName === entry.localName &&
      one.checkVisibility() &&
      (!one.matches(':hover') || (isPressed && one === entry)),
  );
  const boxes = list ? [list, ...listBoxes(list)] : [];
  const drawn = boxes.map((one) => readColour(getComputedStyle(one).backgroundColor));
  const under = drawn.find(([, , , opacity]) => opacity > 0.5) ?? [255, 255, 255, 1];
  const strengths = entries.map((one) => readStrength(one, under, isShort));
  const [least, most] = [Math.min(...strengths), Math.max(...strengths)];
  return entries.filter(
    (_, at) => most - least >= MIN_DIFFERENCE && (strengths[at] ?? 0) > (least + most) / 2,
  );
}
