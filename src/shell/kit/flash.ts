import './flash.css';

const flashClass = 'jump-flash-seq69';
const flashMs = 1600;

/** Frames what was sought for a moment, so that it is seen among others. */
export function flash(element: HTMLElement): void {
  element.classList.add(flashClass);
  setTimeout(() => element.classList.remove(flashClass), flashMs);
}
