import { baseStyle } from '../../../src/engine/sandbox/baseStyle';
import type { Message } from '../message';
import { selectorOf } from './describeElement';
import { selectionAt } from './selectionAt';

const fields =
  'input:not([type=button], [type=submit], [type=image]), select, textarea, [contenteditable]';
const controls = `button, a, summary, input, [role=button], [onclick], ${fields}`;

/** By which its user knows a button or a field. */
function wordsOf(element: Element): string {
  const { labels, name, placeholder, ariaLabel } = element as HTMLInputElement;
  const label = labels?.[0]?.textContent;
  return [element.localName, element.textContent, label, name, placeholder, ariaLabel]
    .join(' ')
    .slice(0, 400);
}

/** Tells the page around this one, whose own scripts do not run, what lies at a place. */
export function tellPressed(place: string): void {
  const base = Object.assign(document.createElement('style'), { textContent: baseStyle });
  document.head.prepend(base);
  const [x = 0, y = 0] = place.split(' ').map(Number);
  window.addEventListener('load', () => {
    const element = document.elementFromPoint(x, y);
    const control = element?.closest(controls) ?? element?.closest('label')?.control;
    const found = control && { selector: selectorOf(control), words: wordsOf(control) };
    const place = document.caretPositionFromPoint?.(x, y);
    const caret = place?.offsetNode === control ? place?.offset : undefined;
    parent.postMessage({ type: 'tolva-canvas:pressed', ...found, caret }, '*');
  });
}

/** What was pressed before the page ran, unless its scripts have made something else of it. */
export function findAgain({ selector, words }: Message): HTMLElement | undefined {
  const all = [...document.querySelectorAll<HTMLElement>(controls)];
  const alike = all.filter((one) => wordsOf(one) === words);
  return alike.length > 1 ? alike.find((one) => one.matches(String(selector))) : alike[0];
}

/** Puts the caret where it would stand after the presses. */
function placeCaret(field: HTMLElement, { caret, presses }: Message): void {
  if (field.matches('[type=number]')) (field as HTMLInputElement).select();
  else if (typeof caret === 'number' && field.matches('input, textarea')) {
    const { value } = field as HTMLInputElement;
    (field as HTMLInputElement).setSelectionRange(...selectionAt(value, caret, Number(presses)));
  } else getSelection()?.modify('move', 'forward', 'documentboundary');
}

/** Makes up for a press and for what was typed after it. */
export function press(element: HTMLElement, message: Message): void {
  const isField = element.matches(fields);
  // By now the user may have pressed the running page itself, which did what it says.
  const isPlaced = isField && message.isPressedAnew === true;
  if (!isPlaced) element.focus();
  // The chat hears only a real touch, and a button that speaks to it would seem to have been heard.
  if (!isPlaced && (isField || !message.speaks)) element.click();
  if (!isField) return;
  if (!isPlaced) placeCaret(element, message);
  // The one way to enter text that the page and its browser take for typed.
  if (message.text) document.execCommand('insertText', false, String(message.text));
}
