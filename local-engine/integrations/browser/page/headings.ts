import { getText, isBefore, isInside, listAll } from './dom';

export const headingTags = 'h1, h2, h3, h4, h5, h6, [role=heading]';
const titles = 'h1, [role=heading][aria-level="1"]';
/** Smaller ones only name parts of a text. */
const sections = `${titles}, h2, h3, [role=heading]`;

/** Returns what the page and the part with an element are about. */
export function readHeadings(element: Element): string[] {
  const above = listAll(sections).filter(
    (one) => one.checkVisibility() && (isBefore(one, element) || isInside(element, one)),
  );
  // Notes about cookies and menus may have headings, too.
  const title = above.find((one) => one.matches(titles)) ?? above[0];
  return [title, above.at(-1)].map((one) => getText(one ?? null)).filter(Boolean);
}
