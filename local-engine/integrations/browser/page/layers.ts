/** A menu, a list or a dialog that a press has opened. */
interface Layer {
  box: Element;
  opener: Element;
}

const menus = '[role=menu], [role=listbox], [popover]';
export const dialogs = 'dialog, [role=dialog], [role=alertdialog], [aria-modal=true]';
const layers = `${dialogs}, ${menus}`;
let opener: Element | null = null;
let earlier = new Set<Element>();
/** What was open when somebody has pressed something last, also in a layer. */
let openAtPress: Element[] = [];
let hasMoved = false;

/** Returns the layer in which an element lies. A longer path begins with the element. */
export function findLayer(path: EventTarget[]): Layer | null {
  const box = path.find((one): one is Element => one instanceof Element && one.matches(layers));
  return box && opener && !earlier.has(box) ? { box, opener } : null;
}

export const isNewLayer = ({ box }: Layer): boolean => !openAtPress.includes(box);

function notePress(event: Event): void {
  const path = event.composedPath();
  hasMoved = false;
  if (!event.isTrusted) return;
  const open = [...document.querySelectorAll(layers)].filter((one) => one.checkVisibility());
  openAtPress = open;
  // What is pressed in a layer still belongs to its opener.
  if (findLayer(path)) return;
  // The next press can move an open menu to another entry.
  earlier = new Set(open.filter((one) => !opener || earlier.has(one) || !one.matches(menus)));
  opener = path[0] as Element;
}

/** Returns what was pressed last. */
export const getOpener = (): Element | null => opener;

/** The same, unless a key may have moved on from there, as from one row of a list to the next. */
export const getChosen = (): Element | null => (hasMoved ? null : opener);

/** Notes what is pressed in a page, because menus and questions do not say what they are about. */
export function watchPresses(): void {
  addEventListener('pointerdown', notePress, true);
  const noteKey = ({ key }: KeyboardEvent) => {
    hasMoved ||= /^(?:Arrow|Page|Home|End|Tab)/.test(key);
  };
  addEventListener('keydown', noteKey, true);
}
