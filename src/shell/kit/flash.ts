import './flash.css';

const flashClass = 'jump-flash-seq69';
const flashMs = 1600;

/** Highlights an element for a moment, for example a search result. */
export function flash(element: HTMLElement): void {
  element.classList.add(flashClass);
  setTimeout(() => element.classList.remove(flashClass), flashMs);
}
