import { saysTotal } from '../selectPrices';
import { amount, has } from './amounts';
import { isShortChoice, listMarked, listOwnBoxes } from './choices';
import { controls, findPressed, isCommand } from './controls';
import { getParent, getText, isBefore, isInside, listAll, listBoxes, normalizeSpaces } from './dom';
import { headingTags, isRunning, readAccount, readHeadings } from './headings';
import { opensMore } from './items';
import { dialogs, type findLayer } from './layers';
import { joinLines, joinTexts, listPlace, listTexts, PRESSED, type Text } from './listTexts';
import { entries, isInColumn, isListed, isOffer, isOneOfMany, isPlainRow } from './neighbours';
import { cut, listWhole, shortenTexts } from './shortenTexts';
import { type Twin, Twins } from './twins';

/** How much a card says of a place. The client folds longer texts. */
const MAX_SHOWN = 1500;
/** How much a person reads at a glance, as around a picture or in a summary. */
const MAX_NEAR = 500;

export interface Place {
  /** The entry or the dialog, else a box around the control with few words. */
  box: Element;
  /**
   * Each text has a line of its own, so that it can be found again. In a page, `PRESSED` stands between what
   * is above the control and below it.
   */
  text: string;
  /** What the card says of it. */
  shown: string;
  /** The texts of which it says something, each on a line of its own. */
  shownTexts: string;
  isEntry: boolean;
  /** What an entry or a dialog begins with, which is mostly its name, else empty. */
  name: string;
}

const announcements = '[role=status], [role=alert], [aria-live]';
const asides = 'aside, [role=complementary]';
const toolbars = '[role=toolbar], [role=menubar]';
/** What belongs to the whole site. */
const bars =
  'nav, footer:not(main *, article *, section *, aside *), [role=navigation], [role=contentinfo]';
const otherParts = `${asides}, ${toolbars}, ${bars}, ${dialogs}`;

const isOtherPart = (one: Element): boolean => one.matches(otherParts) || isRunning(one);

/** Whether it lies over the page, as notes do that soon go away. */
const isFloating = (one: Element): boolean =>
  [one, ...listBoxes(one)].some((box) => getComputedStyle(box).position === 'fixed');

/** Whether a page only says it by the way. "3 selected" beside a button says what that does. */
function isByTheWay(one: Element, control: Element): boolean {
  if (!one.matches(announcements)) return false;
  const box = getParent(one);
  const isBeside = box !== null && isInside(control, box) && !box.querySelector(headingTags);
  return !isBeside && isFloating(one);
}

/**
 * Reads what stands at the same height, because a row can consist of parts of several tables. Other buttons,
 * such as the next seats or stars, say nothing about one.
 */
function readRow(control: Element): string {
  const { top, bottom } = control.getBoundingClientRect();
  const middle = (top + bottom) / 2;
  const isInRow = (one: Element) => {
    const box = one.getBoundingClientRect();
    return one.childElementCount === 0 && box.top < middle && box.bottom > middle;
  };
  const isOther = (one: Element) => isInside(one, control) || one.closest('button, [role=button]');
  const row = listAll('*').filter((one) => isInRow(one) && !isOther(one));
  return normalizeSpaces(row.map(getText).join(' '));
}

/** Reads what a person sees around the element that is pressed or filled in. */
export class Surroundings {
  private readonly texts = new Map<Element, string>();

  constructor(
    private readonly pressed: Element,
    private readonly twins = new Twins(),
    private readonly leavesOut: (one: Element) => boolean = () => false,
  ) {}

  read = (box: Element, control = this.pressed): string =>
    joinTexts(this.listTexts([box], control));

  private listTexts = (nodes: Node[], control: Element, isOther = this.leavesOut): Text[] =>
    listTexts(nodes, control, (node) => node instanceof Element && isOther(node));

  /** Returns the part of a list that holds a control, and the words in it. */
  private findPart({ control, boxes }: Twin, list: Element): { part: Element; text: string } {
    const part = boxes[boxes.indexOf(list) - 1] ?? control;
    const text = this.texts.get(control) ?? this.read(part, control);
    this.texts.set(control, text);
    return { part, text };
  }

  /** Whether all entries have a button. Others can name who has written one, for example. */
  private isInEach(button: Element, control: Element): boolean {
    const count = this.twins.list(control).length;
    return count > 0 && this.twins.list(button).length >= count;
  }

  private makeEntry(box: Element, nodes: Node[], control: Element): Place | null {
    const isOtherInDialog = (one: Element) =>
      !isInside(control, one) && (one.matches(toolbars) || isCommand(one));
    const isOtherInEntry = (one: Element) =>
      this.leavesOut(one) || (isCommand(one) && this.isInEach(one, control));
    const isOther = box.matches(dialogs) ? isOtherInDialog : isOtherInEntry;
    const texts = this.listTexts(nodes, control, isOther);
    const text = joinTexts(texts, '\n') || this.read(box, control) || readRow(control);
    if (!text) return null;
    // An entry and a dialog begin with what they are about, like a heading.
    const shortened = shortenTexts(texts, MAX_SHOWN, () => true);
    const shown = joinLines(shortened) || text;
    return {
      box,
      text,
      shown,
      shownTexts: joinTexts(listWhole(texts, shortened), '\n') || text,
      isEntry: true,
      name: (joinTexts(shortened, '\n') || text).split('\n', 1).join(),
    };
  }

  /** Lists those of other entries. One entry can have several buttons that are only pictures. */
  private listTwins(control: Element): Twin[] {
    const twins = this.twins.list(control);
    if (getText(control) || control.ariaLabel) return twins;
    const entry = listBoxes(control).find((box) => this.read(box, control));
    const others = twins.filter(({ boxes }) => !entry || !boxes.includes(entry));
    return others.length > 0 ? others : twins;
  }

  /** Finds the entry of a list or the dialog to which a control belongs. */
  findEntry(control: Element): Place | null {
    const boxes = listBoxes(control);
    const twins = this.listTwins(control);
    const end = boxes.findIndex((box) => twins.some((twin) => twin.boxes.includes(box)));
    const own = end < 0 ? boxes : boxes.slice(0, end);
    const box = own.find(
      (one) => one.matches(dialogs) || isListed(one, `${entries}:has(button, [role=button])`),
    );
    const list = boxes[end];
    if (box && this.read(box, control)) return this.makeEntry(box, [box], control);
    if (!list) return null;

    const { part, text } = this.findPart({ control, boxes }, list);
    const others = twins
      .filter((twin) => twin.boxes.includes(list))
      .map((twin) => this.findPart(twin, list));
    if (text && others.every((other) => other.text !== text))
      return this.makeEntry(part, [part], control);
    // Not each entry has a box of its own. Then it begins after the one before.
    const siblings: Node[] = [...(list.shadowRoot ?? list).childNodes];
    const last = others.findLast((other) => isBefore(other.part, part));
    const start = last ? siblings.indexOf(last.part) + 1 : 0;
    const nodes = siblings.slice(start, siblings.indexOf(part) + 1);
    return this.makeEntry(part, nodes, control);
  }

  /** Lists what a page says around a control, from its heading on. */
  private listPageTexts(control: Element): { texts: Text[]; headings: Element[] } {
    const isPart = (one: Element) =>
      !isInside(control, one) && (isOtherPart(one) || isByTheWay(one, control));
    const isEntry = (one: Element) => !isInside(control, one) && one.matches(entries);
    const above = listAll(`header, ${headingTags}`).filter(
      (one) => isBefore(one, control) && one.checkVisibility() && !listBoxes(one).some(isPart),
    );
    // Above its heading, a page says what it always says.
    const heading = above.find((one) => one.localName === 'h1');
    const nearest = above.findLast((one) => !listBoxes(one).some(isEntry));
    const header = nearest && (above.find((one) => isInside(nearest, one)) ?? nearest);
    const headings = [heading, header].filter((one) => one !== undefined);
    // In an app for messages, the name of the chat often opens a profile.
    const isNamed = (one: Element) => header && isInside(one, header) && getText(one) !== '';
    const readPrices = () => {
      const isLeftOut = (node: Node) => isBefore(control, node) || leavesOut(node);
      return has(joinTexts(listTexts([document.documentElement], control, isLeftOut)), amount);
    };
    let isPriced: boolean | undefined;
    // Where nothing above a button has a price, it can be about what stands below.
    const hasPriceAbove = () => {
      isPriced ??= readPrices();
      return isPriced;
    };
    const leavesOut = (node: Node): boolean => {
      if (heading && isBefore(node, heading)) return true;
      if (!(node instanceof Element)) return false;
      // What a button is about stands before it, and behind it other entries may follow.
      const isOther = isBefore(control, node)
        ? isOneOfMany(node) || (isOffer(node) && hasPriceAbove())
        : !isInside(control, node) && isInColumn(node);
      return isOther || isPart(node) || (isCommand(node) && !isNamed(node));
    };
    return { texts: listTexts([document.documentElement], control, leavesOut), headings };
  }

  /** Reads what stands before a control in its page. */
  readAbove(): string {
    const { texts } = this.listPageTexts(this.pressed);
    const end = texts.findIndex(({ words }) => words === PRESSED);
    return joinTexts(end < 0 ? texts : texts.slice(0, end), '\n');
  }

  private readPage(control: Element): Place {
    const { texts, headings } = this.listPageTexts(control);
    const isHeading = ({ node }: Text) =>
      headings.some((one) => isInside(node.parentElement, one) || node === one);
    const boxes = listBoxes(control);
    const end = boxes.findIndex((one) => getText(one).length > MAX_NEAR);
    const shortened = shortenTexts(texts, MAX_SHOWN, isHeading);
    return {
      box: boxes.at(end < 0 ? -1 : Math.max(0, end - 1)) ?? control,
      text: listPlace(texts),
      shown: joinLines(shortened),
      shownTexts: listPlace(listWhole(texts, shortened)),
      isEntry: false,
      name: '',
    };
  }

  private findAround = (control: Element): Place =>
    this.findEntry(control) ?? this.readPage(control);

  /** Returns the entry of a list to which a press belongs, or what was chosen beside others, such as a day. */
  private findItem(row: Element): Element | undefined {
    if (isShortChoice(row)) return listOwnBoxes(row).at(-1);
    return this.findEntry(row)?.box ?? (isPlainRow(row) ? row : undefined);
  }

  /**
   * Lists what is chosen in the lists in which something was pressed. Pages often mark by a colour only what
   * the buttons beside a list are about. Where nothing is marked, the last press has chosen its entry.
   */
  listChosen(presses: Element[], hasMovedOn: boolean): string[] {
    const rows = presses.map(findPressed).filter((row) => !opensMore(row));
    const items = rows.map((row) => {
      const isShown = row.isConnected && row.checkVisibility();
      return isShown && ![row, ...listBoxes(row)].some(isOtherPart) ? this.findItem(row) : null;
    });
    const lists = items.map((item) => item && getParent(item));
    const chosen = items.flatMap((item, index) => {
      const row = rows[index] as Element;
      if (!item || lists.lastIndexOf(lists[index] as Element) !== index) return [];
      const all = listMarked(item, row);
      // Rows can also differ in colour by turns, or because they are new.
      const marked = all.length === 1 && (hasMovedOn || all[0] === item) ? all : [];
      const isLast = index === rows.length - 1 && !hasMovedOn && !isShortChoice(row);
      return marked.length > 0 || !isLast ? marked : [item];
    });
    const leavesOut = (one: Element) =>
      !isShortChoice(one) && (isCommand(one) || (one.matches(controls) && getText(one) === ''));
    const read = (item: Element) =>
      joinTexts(this.listTexts([item], this.pressed, leavesOut)) || getText(item);
    const others = chosen.filter((item) => !isInside(this.pressed, item));
    return [...new Set(others)].map((item) => cut(read(item))).filter(Boolean);
  }

  /** A menu belongs to what has opened it. */
  findPlace(layer: ReturnType<typeof findLayer>): Place {
    const own = this.findAround(this.pressed);
    if (!layer) return own;
    const opener = findPressed(layer.opener);
    const around = this.findAround(opener);
    if (own.isEntry && !around.isEntry) return own;
    const join = (read: (place: Place) => string, separator = '\n') =>
      [opener.ariaLabel, read(around), own.isEntry && read(own)].filter(Boolean).join(separator);
    return {
      ...(own.isEntry ? own : around),
      text: join(({ text }) => text),
      shown: join(({ shown }) => shown, ' … '),
      shownTexts: join(({ shownTexts }) => shownTexts),
      name: around.name || own.name,
    };
  }
}

/** Reads what an order is about if it stands beside the rest of the page, with its total. */
export function readSummary(pressed: Element): string {
  const summary = listAll(asides).find((one) => {
    const text = getText(one);
    return !isInside(pressed, one) && has(text, amount) && saysTotal(text);
  });
  const leavesOut = (node: Node) => node instanceof Element && isCommand(node);
  const texts = summary ? listTexts([summary], pressed, leavesOut) : [];
  return joinLines(shortenTexts(texts, MAX_NEAR, () => false));
}

/** Reads what stands around a frame. */
export const readPlace = (frame: Element) => ({
  ...new Surroundings(frame).findPlace(null),
  summary: readSummary(frame),
  headings: readHeadings(frame),
  account: readAccount(),
});

/** Returns the address of what an element shows as a picture, also as its background, else an empty text. */
function getPicture(one: Element): string {
  const { currentSrc, poster } = one as HTMLVideoElement;
  // What the browser has chosen of them depends on its window and on what has loaded.
  if (one.matches('img'))
    return [...(one.closest('picture')?.querySelectorAll('source') ?? []), one]
      .flatMap((source) => ['src', 'srcset'].map((name) => source.getAttribute(name) ?? ''))
      .filter(Boolean)
      .join(' ');
  if (one.matches('image')) return (one as SVGImageElement).href.baseVal;
  if (one.matches('video')) return currentSrc || poster;
  return /url\("(.*?)"\)/.exec(getComputedStyle(one).backgroundImage)?.[1] ?? '';
}

/**
 * Returns the addresses of the nearest pictures in a place and of those on which the element lies, without
 * those of buttons.
 */
export function listPictures(pressed: Element, { box: place }: Place): string[] {
  const isPicture = (one: Element) =>
    isInside(one, place) && one.getBoundingClientRect().width >= 64 && getPicture(one) !== '';
  const pictures = listAll('*').filter(isPicture);
  const isUnder = (one: Element) => isInside(pressed, one);
  const others = pictures.filter((one) => !isUnder(one));
  const box = listBoxes(pressed).find((one) => others.some((picture) => isInside(picture, one)));
  return pictures.filter((one) => isUnder(one) || (box && isInside(one, box))).map(getPicture);
}
