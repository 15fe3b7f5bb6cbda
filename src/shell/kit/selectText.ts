/** Selects what has just appeared, so that it can be copied by hand. */
export function selectText(element: HTMLElement | null): void {
  if (element instanceof HTMLTextAreaElement) {
    element.focus({ preventScroll: true });
    element.select();
  } else if (element) window.getSelection()?.selectAllChildren(element);
}
