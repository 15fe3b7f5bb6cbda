import { amount, has } from './amounts';
import { getText, isBefore, isInside, listAll, listBoxes } from './dom';
import { getOpener } from './layers';

export const headingTags = 'h1, h2, h3, h4, h5, h6, [role=heading]';
const titles = 'h1, [role=heading][aria-level="1"]';
/** Smaller ones only name parts of a text. */
const sections = `${titles}, h2, h3, [role=heading]`;

const running = '[role=log], [role=timer], [role=marquee], [aria-live=off]';
const carousels = '[aria-roledescription=carousel i], [class*=carousel i], [class*=swiper i]';

const choices = 'input, [onclick], [aria-checked], [aria-pressed]';

/** Whether it only shows one thing after another. In others, people choose a plan or an address. */
function isCarousel(one: Element): boolean {
  if (!one.matches(carousels) || one.querySelector(choices)) return false;
  return !isInside(getOpener(), one) && !has(getText(one), amount);
}

/** Whether it goes on by itself, whatever somebody does in the page. */
export const isRunning = (one: Element): boolean => one.matches(running) || isCarousel(one);

/** Returns what the page and the part with an element are about. */
export function readHeadings(element: Element): string[] {
  const above = listAll(sections).filter(
    (one) =>
      one.checkVisibility() &&
      (isBefore(one, element) || isInside(element, one)) &&
      !listBoxes(one).some((box) => isRunning(box) && !isInside(element, box)),
  );
  // Notes about cookies and menus may have headings, too.
  const title = above.find((one) => one.matches(titles)) ?? above[0];
  return [title, above.at(-1)].map((one) => getText(one ?? null)).filter(Boolean);
}
