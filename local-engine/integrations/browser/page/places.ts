import { controls, findPressed, isCommand } from './controls';
import { getText, isInside, listAll, listBoxes, normalizeSpaces } from './dom';
import { dialogs, type findLayer } from './layers';
import { PRESSED, readWords } from './readWords';
import { type Twin, Twins } from './twins';

/** How much a card says of what stands before and after a button. */
const MAX_SHOWN = 500;
/** The same for a page, where most of it is about something else. */
const MAX_SHOWN_OF_PAGE = 160;

export interface Place {
  /** The entry or the dialog, else a box around the control with few words. */
  box: Element;
  text: string;
  /** What the card says of it. */
  shown: string;
  isEntry: boolean;
}

const entries = `:is(li, tr, article, [role=row], [role=listitem], [role=article], [role=option], [role=treeitem])`;

/** What a page says by itself, whatever somebody does there. */
const announcements =
  '[role=status], [role=alert], [role=log], [role=timer], [role=marquee], [aria-live]';
const otherParts = `nav, aside, [role=navigation], [role=complementary], ${dialogs}, ${announcements}`;

const isListed = (one: Element, having: string): boolean => {
  const [entry, ...others] = [one, one.previousElementSibling, one.nextElementSibling].map(
    (each) => each?.matches(`${entries}:has(${having})`) === true,
  );
  return entry === true && others.includes(true);
};

const isBefore = (one: Node, other: Node): boolean =>
  one.compareDocumentPosition(other) === Node.DOCUMENT_POSITION_FOLLOWING;

/** Reads what stands at the same height, because a row can consist of parts of several tables. */
function readRow(control: Element): string {
  const { top, bottom } = control.getBoundingClientRect();
  const middle = (top + bottom) / 2;
  const isInRow = (one: Element) => {
    const box = one.getBoundingClientRect();
    return one.childElementCount === 0 && box.top < middle && box.bottom > middle;
  };
  const row = listAll('*').filter((one) => isInRow(one) && !isInside(one, control));
  return normalizeSpaces(row.map(getText).join(' '));
}

/** Returns the first words of a text. */
const cut = (text: string, length: number): string =>
  text.slice(0, text.lastIndexOf(' ', length) + 1);

const shorten = (text: string, length = MAX_SHOWN): string =>
  text.length > 2 * length
    ? `${cut(text, length)}… ${text.slice(-length).replace(/^\S*/, '')}`
    : text;

/** Reads what a person sees around the element that is pressed or filled in. */
export class Surroundings {
  private readonly texts = new Map<Element, string>();

  constructor(
    private readonly pressed: Element,
    private readonly twins = new Twins(),
    private readonly leavesOut: (one: Element) => boolean = () => false,
  ) {}

  read = (box: Element, control = this.pressed): string => this.readNodes([box], control);

  private readNodes(nodes: Node[], control: Element): string {
    const leavesOut = (node: Node) => node instanceof Element && this.leavesOut(node);
    return normalizeSpaces(readWords(nodes, control, leavesOut).replace(PRESSED, ''));
  }

  /** Returns the part of a list that holds a control, and the words in it. */
  private findPart({ control, boxes }: Twin, list: Element): { part: Element; text: string } {
    const part = boxes[boxes.indexOf(list) - 1] ?? control;
    const text = this.texts.get(control) ?? this.read(part, control);
    this.texts.set(control, text);
    return { part, text };
  }

  /** Finds the entry of a list or the dialog to which a control belongs. */
  findEntry(control: Element): Place | null {
    const boxes = listBoxes(control);
    const twins = this.twins.list(control);
    const end = boxes.findIndex((box) => twins.some((twin) => twin.boxes.includes(box)));
    const makePlace = (box: Element, text: string): Place | null =>
      text ? { box, text, shown: shorten(text), isEntry: true } : null;
    const own = end < 0 ? boxes : boxes.slice(0, end);
    const box = own.find((one) => one.matches(dialogs) || isListed(one, 'button, [role=button]'));
    const words = box ? this.read(box, control) : '';
    const list = boxes[end];
    if (box && (words || !list)) return makePlace(box, words);
    if (!list) return null;

    const { part, text } = this.findPart({ control, boxes }, list);
    const others = twins
      .filter((twin) => twin.boxes.includes(list))
      .map((twin) => this.findPart(twin, list));
    if (text && others.every((other) => other.text !== text)) return makePlace(part, text);
    // Not each entry has a box of its own. Then it begins after the one before.
    const siblings: Node[] = [...(list.shadowRoot ?? list).childNodes];
    const last = others.findLast((other) => isBefore(other.part, part));
    const start = last ? siblings.indexOf(last.part) + 1 : 0;
    const nodes = siblings.slice(start, siblings.indexOf(part) + 1);
    return makePlace(part, this.readNodes(nodes, control) || readRow(control));
  }

  /** Reads what stands before and after a control in the page, from its heading on. */
  private readPageParts(control: Element): string[] {
    const isPart = (one: Element) => !isInside(control, one) && one.matches(otherParts);
    // Above its heading, a page says what it always says.
    const heading = [...document.querySelectorAll('h1')].find(
      (one) => isBefore(one, control) && one.checkVisibility() && !listBoxes(one).some(isPart),
    );
    const leavesOut = (node: Node): boolean => {
      if (heading && isBefore(node, heading)) return true;
      if (!(node instanceof Element)) return false;
      // What a button is about stands before it, and behind it other entries may follow.
      const isOther = isBefore(control, node) && isListed(node, controls);
      return isOther || isPart(node) || isCommand(node);
    };
    const text = readWords([document.documentElement], control, leavesOut);
    return text.split(PRESSED).map((one) => one.trim());
  }

  readAbove = (): string => this.readPageParts(this.pressed)[0] ?? '';

  private readPage(control: Element): Place {
    const [before = '', after = ''] = this.readPageParts(control);
    const next = after.length > MAX_SHOWN_OF_PAGE ? cut(after, MAX_SHOWN_OF_PAGE) : after;
    const boxes = listBoxes(control);
    const end = boxes.findIndex((one) => getText(one).length > MAX_SHOWN);
    return {
      box: boxes.at(end < 0 ? -1 : Math.max(0, end - 1)) ?? control,
      text: normalizeSpaces(`${before} ${after}`),
      shown: normalizeSpaces(`${shorten(before, MAX_SHOWN_OF_PAGE)} ${next}`),
      isEntry: false,
    };
  }

  private findAround = (control: Element): Place =>
    this.findEntry(control) ?? this.readPage(control);

  /** A menu belongs to what has opened it. */
  findPlace(layer: ReturnType<typeof findLayer>): Place {
    const own = this.findAround(this.pressed);
    if (!layer) return own;
    const opener = findPressed(layer.opener);
    const around = this.findAround(opener);
    if (own.isEntry && !around.isEntry) return own;
    const join = (read: (place: Place) => string) =>
      [opener.ariaLabel, read(around), own.isEntry && read(own)].filter(Boolean).join(' … ');
    return {
      ...(own.isEntry ? own : around),
      text: join(({ text }) => text),
      shown: join(({ shown }) => shown),
    };
  }
}

/** Reads what stands around a frame. */
export const readPlace = (frame: Element): Place => new Surroundings(frame).findPlace(null);

/** Returns the addresses of the nearest pictures in a place, without those of buttons. */
export function listPictures(pressed: Element, { box: place }: Place): string[] {
  const isPicture = (one: HTMLImageElement) => one.width >= 64 && isInside(one, place);
  const pictures = [...document.images].filter(isPicture);
  const box = listBoxes(pressed).find((one) => pictures.some((picture) => isInside(picture, one)));
  return pictures.filter((one) => box && isInside(one, box)).map(({ src }) => src);
}
