import { amount, has } from './amounts';
import { controls } from './controls';
import { getText, listBoxes } from './dom';

/** Filters and calendars say little. What says more is a page that also has one. */
const MAX_WORDS = 500;

const saysFilter = /filtr|filter|facet|refine|фильтр/i;
/** What every month shows. */
const days = Array.from({ length: 28 }, (_, at) => at + 1).join('');

/** With a time or a price, a calendar books. */
const isPlain = (calendar: string): boolean => !/\d:\d\d/.test(calendar) && !has(calendar, amount);

const holdsDays = (text: string): boolean => text.replace(/\s/g, '').includes(days);

/** Whether it is a day of a calendar. */
export function isDay(control: Element): boolean {
  if (!/^\d\d?$/.test(getText(control))) return false;
  const month = listBoxes(control).map(getText).find(holdsDays);
  return month !== undefined && month.length <= MAX_WORDS && isPlain(month);
}

/** Whether a control stands among the filters of a list, or in a calendar where only days are chosen. */
export function isInView(control: Element): boolean {
  for (const box of listBoxes(control)) {
    const text = getText(box);
    if (text.length > MAX_WORDS) return false;
    const names = ['class', 'id', 'aria-label'].map((name) => box.getAttribute(name));
    if (saysFilter.test([...names, text].join(' '))) return true;
    if (holdsDays(text)) return isPlain(text);
  }
  return false;
}

/** Whether a box says something besides what its buttons and links do. */
function hasOwnWords(box: Element): boolean {
  const parts = [...box.querySelectorAll(controls)].map(getText);
  const own = parts.reduce((text, part) => text.replace(part, ''), getText(box));
  return /\p{L}/u.test(own);
}

/**
 * Whether a site has nothing left to do for a press later: it answers a note about cookies, or sets a filter
 * or a day. With a price, what stands there is for sale.
 */
export function isPassing(control: Element): boolean {
  const box = listBoxes(control).find(hasOwnWords);
  if (!box || has(getText(box), amount)) return false;
  const isNote =
    !box.matches('body, main') &&
    !box.querySelector('h1, main, [type=email], [type=password], [type=text]');
  return isInView(control) || (isNote && /cookies|куки/i.test(getText(box)));
}
