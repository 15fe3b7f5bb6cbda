import { findPressed } from './controls';
import { getText } from './dom';

/** A menu, a list or a dialog that a press has opened. */
interface Layer {
  box: Element;
  opener: Element;
}

/** What was open when somebody has pressed something last. */
interface OpenLayer {
  opener: Element | null;
  state: string;
}

const menus = '[role=menu], [role=listbox], [popover]';
export const dialogs = 'dialog, [role=dialog], [role=alertdialog], [aria-modal=true]';
const layers = `${dialogs}, ${menus}`;
/** How many presses tell in which lists somebody has chosen something. */
const MAX_PRESSES = 5;

let opener: Element | null = null;
let openAtPress = new Map<Element, OpenLayer>();
/** What was pressed outside of menus and dialogs, the last one at the end. */
let presses: Element[] = [];
let hasMoved = false;

const readState = (box: Element): string => `${box.getAttribute('style')} ${getText(box)}`;

/**
 * Returns what has opened a layer. The next press can show an open menu for another entry, unless it says that it
 * opens something else.
 */
function findOpener(box: Element): Element | null {
  const before = openAtPress.get(box);
  if (!before || before.opener === opener) return opener;
  const hasChanged = before.state !== readState(box);
  if (!box.matches(menus)) return hasChanged ? null : before.opener;
  const opensOther =
    opener !== null && findPressed(opener).matches('summary, [aria-expanded]:not([aria-haspopup])');
  return before.opener && (hasChanged || !opensOther) ? opener : before.opener;
}

/** Returns the layer in which an element lies. A longer path begins with the element. */
export function findLayer(path: EventTarget[]): Layer | null {
  const box = path.find((one): one is Element => one instanceof Element && one.matches(layers));
  const opened = box ? findOpener(box) : null;
  return box && opened ? { box, opener: opened } : null;
}

export const isNewLayer = ({ box }: Layer): boolean => !openAtPress.has(box);

function notePress(event: Event): void {
  const path = event.composedPath();
  hasMoved = false;
  if (!event.isTrusted) return;
  const isInLayer = findLayer(path) !== null;
  const open = [...document.querySelectorAll(layers)].filter((one) => one.checkVisibility());
  openAtPress = new Map(
    open.map((box) => [box, { opener: findOpener(box), state: readState(box) }]),
  );
  // What is pressed in a layer still belongs to its opener.
  if (isInLayer) return;
  opener = path[0] as Element;
  presses = [...presses.filter((one) => one !== opener), opener].slice(-MAX_PRESSES);
}

/** Returns what was pressed last. */
export const getOpener = (): Element | null => opener;

export const listPresses = (): Element[] => presses;

/** Whether a key may have moved on from what was pressed last, as from one row of a list to the next. */
export const hasMovedOn = (): boolean => hasMoved;

/** Notes what is pressed in a page, because menus and questions do not say what they are about. */
export function watchPresses(): void {
  addEventListener('pointerdown', notePress, true);
  const noteKey = ({ key }: KeyboardEvent) => {
    hasMoved ||= /^(?:Arrow|Page|Home|End|Tab)/.test(key);
  };
  addEventListener('keydown', noteKey, true);
}
