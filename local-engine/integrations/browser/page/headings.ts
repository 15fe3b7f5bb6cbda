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

/** Such as the 2 of `h2`, which is also what a drawn heading has unless it says another one. */
const getLevel = (one: Element): number =>
  Number(/\d/.exec(one.localName)?.[0] ?? one.getAttribute('aria-level') ?? 2);

const bars = 'header, nav, [role=banner], [role=navigation]';
const mailAddress = /[^\s@()<>:]{1,64}@[\p{L}\d-]{1,63}\.[\p{L}\d.-]{1,99}/u;

const isInContent = (one: Element): boolean => one.closest('main, article') !== null;

/** Whether an element belongs to the whole site, such as “My account” above each of its pages. */
export const isInBar = (element: Element): boolean =>
  listBoxes(element).some((box) => box.matches(`${bars}, footer`) && !isInContent(box));

/** Returns the mail address that stands above a page, as most sites name the account there. */
export function readAccount(): string {
  const parts = listAll(bars)
    .filter((bar) => !isInContent(bar))
    .flatMap((bar) => [bar, ...bar.querySelectorAll('[aria-label], [title]')])
    .filter((one) => one.checkVisibility());
  const texts = parts.flatMap((one) => [getText(one), one.ariaLabel, (one as HTMLElement).title]);
  return mailAddress.exec(texts.join(' '))?.[0] ?? '';
}

/** Returns what the page and the parts with an element are about, from the outside in. */
export function readHeadings(element: Element): string[] {
  const above = listAll(sections).filter(
    (one) =>
      one.checkVisibility() &&
      (isBefore(one, element) || isInside(element, one)) &&
      !listBoxes(one).some((box) => isRunning(box) && !isInside(element, box)),
  );
  // Notes about cookies and menus may have headings, too.
  const title = above.find((one) => one.matches(titles)) ?? above[0];
  let level = Number.POSITIVE_INFINITY;
  const around = above.toReversed().filter((one) => {
    const isAround = getLevel(one) < level;
    if (isAround) level = getLevel(one);
    return isAround;
  });
  const headings = new Set([title, ...around.reverse()]);
  return [...headings].map((one) => getText(one ?? null)).filter(Boolean);
}
