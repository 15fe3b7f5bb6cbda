/**
 * Returns the element itself, or its nearest visible ancestor if it is hidden. The menu of a
 * hidden button is placed at that ancestor.
 */
export function findVisibleAncestor(element: HTMLElement | null): HTMLElement | null {
  return !element || element.offsetWidth > 0 ? element : findVisibleAncestor(element.parentElement);
}
