import { amount, has } from './amounts';
import { controls, isCommand } from './controls';
import { getText } from './dom';
import { listTexts } from './listTexts';

/** What lists consist of. */
export const entries = `:is(li, tr, article, [role=row], [role=listitem], [role=article], [role=option], [role=treeitem])`;

/** Whether an element and one beside it are of a kind. */
export const isListed = (one: Element, kind: string): boolean => {
  const [entry, ...others] = [one, one.previousElementSibling, one.nextElementSibling].map(
    (each) => each?.matches(kind) === true,
  );
  return entry === true && others.includes(true);
};

/** Whether it is one of several links below each other, such as all chats beside the open one. */
const isOneOfLinks = (one: Element): boolean =>
  isListed(one, 'a[href], [tabindex]:not([role=button])') &&
  getComputedStyle(one).display !== 'inline';

/**
 * Whether it is such a link in a column. Names that were chosen stand beside each other, and what is
 * bought has a price.
 */
export function isInColumn(one: Element): boolean {
  if (!isOneOfLinks(one) || has(getText(one), amount)) return false;
  const { left, width } = one.getBoundingClientRect();
  return [one.previousElementSibling, one.nextElementSibling].some((other) => {
    const box = other?.getBoundingClientRect();
    return box?.left === left && box.width === width;
  });
}

/** Whether an entry only says a name and perhaps an amount, such as a guest who can be removed. */
const onlyNames = (entry: Element): boolean =>
  !entry.querySelector('a[href], [onclick], [tabindex], input, [role=checkbox]') &&
  listTexts([entry], document.body, (node) => node instanceof Element && isCommand(node)).length <=
    2;

/** Whether it is one of several things that a shop also offers, each with its name as a link and its price. */
export function isOffer(one: Element): boolean {
  if (!isListed(one, ':has(a[href])')) return false;
  const name = [...one.querySelectorAll('a[href]')].map(getText).find((text) => text !== '');
  const hasPrice = (each: Element | null) => has(getText(each), amount);
  return (
    name !== undefined &&
    getText(one).startsWith(name) &&
    hasPrice(one) &&
    [one.previousElementSibling, one.nextElementSibling].some(hasPrice)
  );
}

/** Whether it is one of several that can be used apart from each other, such as letters. */
export const isOneOfMany = (one: Element): boolean =>
  isOneOfLinks(one) ||
  (isListed(one, `${entries}:has(${controls}, [tabindex], [role=checkbox])`) && !onlyNames(one));

/** Whether it can be clicked like its neighbours, as the rows of many lists without roles. */
export function isPlainRow(one: Element): boolean {
  const isClickable = (each: Element | null) =>
    each !== null && getComputedStyle(each).cursor === 'pointer';
  return (
    isOneOfLinks(one) ||
    (!isCommand(one) &&
      getComputedStyle(one).display !== 'inline' &&
      isClickable(one) &&
      [one.previousElementSibling, one.nextElementSibling].some(isClickable))
  );
}
