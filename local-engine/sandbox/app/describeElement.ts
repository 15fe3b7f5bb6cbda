const position = (element: Element): number => {
  const siblings = element.parentElement?.children ?? [];
  return [...siblings].filter((one) => one.localName === element.localName).indexOf(element) + 1;
};

/** Returns the shortest selector that matches only this element. */
export function createSelector(element: Element): string {
  let path = '';
  for (let one: Element | null = element; one; one = one.parentElement) {
    const step = one.id
      ? `#${CSS.escape(one.id)}`
      : `${CSS.escape(one.localName)}:nth-of-type(${position(one)})`;
    path = path ? `${step} > ${path}` : step;
    if (document.querySelectorAll(path).length === 1) break;
  }
  return path;
}

export const describeElement = (element: Element) => ({
  tag: element.localName,
  selector: createSelector(element),
  text: (element.textContent ?? '').slice(0, 2000),
  outerHtml: element.outerHTML.slice(0, 5000),
});
