/** Selects the text of an element that has just appeared, so that the user can copy it by hand. */
export function selectText(element: HTMLElement | null): void {
  if (element instanceof HTMLTextAreaElement) {
    element.focus({ preventScroll: true });
    element.select();
  } else if (element) window.getSelection()?.selectAllChildren(element);
}
