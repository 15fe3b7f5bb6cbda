import { baseStyle } from '../../../src/engine/sandbox/baseStyle';
import type { Message } from '../message';
import { selectorOf } from './describeElement';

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
    parent.postMessage({ type: 'tolva-canvas:pressed', ...found }, '*');
  });
}

/** What was pressed before the page ran, unless its scripts have made something else of it. */
export function findAgain({ selector, words }: Message): HTMLElement | undefined {
  const all = [...document.querySelectorAll<HTMLElement>(controls)];
  const alike = all.filter((one) => wordsOf(one) === words);
  return alike.length > 1 ? alike.find((one) => one.matches(String(selector))) : alike[0];
}

/** Makes up for a press and for what was typed after it. */
export function press(element: HTMLElement, text: string, speaks: boolean): void {
  element.focus();
  const isField = element.matches(fields);
  // The chat hears only a real touch, and a button that speaks to it would seem to have been heard.
  if (isField || !speaks) element.click();
  if (!isField) return;
  getSelection()?.modify('move', 'forward', 'documentboundary');
  // The one way to enter text that the page and its browser take for typed.
  if (text) document.execCommand('insertText', false, text);
}
