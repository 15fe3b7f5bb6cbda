import { amount, has } from './amounts';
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
