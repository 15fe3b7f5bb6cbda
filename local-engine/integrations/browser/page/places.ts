import { controls, findPressed, isButton, isCommand } from './controls';
import { getText, isInside, listAll, listBoxes, normalizeSpaces } from './dom';
import type { findLayer } from './layers';

/** A longer text is the page, and only its beginning may say what a button is about. */
const MAX_PLACE = 300;

export interface Place {
  box: Element;
  text: string;
  isEntry: boolean;
}

interface Reading {
  leavesOut?: (part: Element) => boolean;
  /** After how many characters it ends, because pages can be long. */
  limit?: number;
}

/** Other things than the one that a button is about, such as the letters below "Delete". */
const isOther = (one: Element, control: Element): boolean =>
  !isInside(control, one) &&
  one.matches(
    `:is(li, tr, article):has(${controls}), [role=row], [role=listitem], [role=option], [role=treeitem], nav, aside`,
  );

/** Reads what a person sees around the element that is pressed or filled in. */
export class Surroundings {
  constructor(private readonly pressed: Element) {}

  /** Returns what a person reads in a box, without the words of buttons. */
  read(box: Element, { leavesOut, limit = Infinity }: Reading = {}): string {
    let length = 0;
    const readNode = (node: Node): string => {
      if (length > limit) return '';
      if (node.nodeType === Node.TEXT_NODE) {
        const text = normalizeSpaces(node.nodeValue);
        length += text.length;
        return text;
      }
      if (node.nodeType !== Node.ELEMENT_NODE) return '';
      const one = node as Element;
      if (one === this.pressed || leavesOut?.(one) || isCommand(one)) return '';
      if (one.matches('label, script, style, [contenteditable]')) return '';
      if (one.matches('img')) return (one as HTMLImageElement).alt;
      // An element without a box of its own, such as a slot, shows its content.
      const isHidden = !one.checkVisibility() && getComputedStyle(one).display !== 'contents';
      // The page may have drawn the opener of a menu again.
      if (isHidden && one.isConnected) return '';
      const parts =
        one.localName === 'slot'
          ? (one as HTMLSlotElement).assignedNodes({ flatten: true })
          : [...(one.shadowRoot ?? one).childNodes];
      return parts.map(readNode).join(' ');
    };
    return normalizeSpaces(readNode(box));
  }

  /** Returns the entry of a list or the dialog among some boxes. */
  findEntry(boxes: Element[]): Element | undefined {
    const entries =
      'li, tr, article, dialog, [role=row], [role=listitem], [role=article], [role=option], [role=treeitem], [role=dialog], [role=alertdialog]';
    return boxes.find((box) => box.matches(entries) && this.read(box) !== '');
  }

  private findAround(control: Element): Place {
    const boxes = listBoxes(control);
    // Each "⋮" can have a label of its own, such as "More for Tea".
    const getName = (one: Element) => getText(one) || one.ariaLabel;
    const alike = control.matches(controls) && isButton(control) ? control.localName : ':not(*)';
    const twins = listAll(alike).filter(
      (one) => one !== control && getName(one) === getName(control),
    );
    // Many lists are made of plain boxes: an entry ends where the next one has the same button.
    const end = boxes.findIndex((box) => twins.some((one) => isInside(one, box)));
    const entry = this.findEntry(end < 0 ? boxes : boxes.slice(0, end)) ?? boxes[end - 1];
    const words = entry ? this.read(entry) : '';
    if (entry && words) return { box: entry, text: words, isEntry: true };
    return { ...this.findPart(control, boxes), isEntry: false };
  }

  /** Returns the largest box with few words, and how what lies around it begins. */
  private findPart(control: Element, boxes: Element[]): Omit<Place, 'isEntry'> {
    const readPart = (box: Element, limit: number, inner?: Element) => {
      const leavesOut = (part: Element) => part === inner || isOther(part, control);
      return this.read(box, { leavesOut, limit });
    };
    const larger = boxes.findIndex((one) => readPart(one, MAX_PLACE).length > MAX_PLACE);
    const [near, far] = larger < 0 ? [boxes, []] : [boxes.slice(0, larger), boxes.slice(larger)];
    const box = near.at(-1) ?? control;
    // Where the page goes on, its beginning tells what it is about, such as the header of a chat.
    const half = MAX_PLACE / 2;
    const starts = far.map((one, index) => {
      const text = readPart(one, half, far[index - 1] ?? box);
      return text.length > half ? text.slice(0, half).replace(/ \S*$/, '') : text;
    });
    const parts = [...starts.filter(Boolean).slice(0, 3).reverse(), readPart(box, MAX_PLACE)];
    return { box, text: parts.filter(Boolean).join(' … ') };
  }

  /** A menu belongs to what has opened it. */
  findPlace(layer: ReturnType<typeof findLayer>): Place {
    const own = this.findAround(this.pressed);
    if (!layer) return own;
    const opener = findPressed(layer.opener);
    const around = this.findAround(opener);
    if (own.isEntry && !around.isEntry) return own;
    const parts = [opener.ariaLabel, around.text, own.isEntry && own.text];
    return { ...(own.isEntry ? own : around), text: parts.filter(Boolean).join(' … ') };
  }
}

/** Returns the addresses of the nearest pictures in a place, without those of buttons. */
export function listPictures(pressed: Element, { box: place }: Place): string[] {
  const isPicture = (one: HTMLImageElement) => one.width >= 64 && isInside(one, place);
  const pictures = [...document.images].filter(isPicture);
  const box = listBoxes(pressed).find((one) => pictures.some((picture) => isInside(picture, one)));
  return pictures
    .filter((one) => box && isInside(one, box))
    .map(({ src }) => src.replace(/[?#].*/, ''));
}
