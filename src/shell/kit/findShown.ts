/** Some buttons are hidden and pressed from elsewhere. What they open stands by what is around them. */
export function findShown(element: HTMLElement | null): HTMLElement | null {
  return !element || element.offsetWidth > 0 ? element : findShown(element.parentElement);
}
