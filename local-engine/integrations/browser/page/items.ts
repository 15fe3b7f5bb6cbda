import { isButton } from './controls';
import { getText } from './dom';
import { isDay } from './views';

const rows = '[role=row], [role=gridcell], [role=treeitem], [role=tab]';
const ticks = ':is([type=checkbox], [role=checkbox])';
const choices =
  'select, [role=option], [role=menuitemradio], [role=menuitemcheckbox], [role=switch], [role=radio], [type=radio], [aria-pressed]';
/** They open a menu, a list or another part of the page. */
const openers = 'summary, [aria-expanded], [aria-haspopup]:not([aria-haspopup=false])';

/** Whether a press opens something, and chooses no entry. */
export const opensMore = (pressed: Element): boolean =>
  pressed.matches(openers) && !pressed.matches(rows);

/**
 * A letter says in several places who has sent it, and about what. What is done with one has one name, and a
 * choice has one beside how many have made it.
 */
const MIN_WORDS = 4;
const MIN_PARTS = 2;

/** Whether it says what something is about, and neither how much nor when. */
const isTopic = (text: string): boolean => /\p{L}/u.test(text) && !/\d/.test(text);

/**
 * Whether a press opens or selects an entry, such as a letter or a folder, or opens something else.
 * The words of a button do not tell this: "Open" can also open a garage.
 */
export function isItem(pressed: Element): boolean {
  // The window for choosing a file sends none yet.
  if (pressed.matches(`${rows}, [type=file]`)) return true;
  // It selects what else can be opened. In a list of settings, a tick changes one.
  if (pressed.matches(ticks))
    return pressed.closest(`${rows}, :is(li, tr, article):has(a[href])`) !== null;
  if (pressed.matches(choices)) return false;
  if (pressed.matches(openers) || isDay(pressed)) return true;
  const isControl = pressed.matches('button, input, [role=button]') && isButton(pressed);
  if (isControl || pressed.matches('[role=menuitem]')) return false;
  const topics = [...pressed.querySelectorAll('*')]
    .filter((one) => one.childElementCount === 0)
    .map(getText)
    .filter(isTopic);
  return topics.length >= MIN_PARTS && topics.join(' ').split(' ').length >= MIN_WORDS;
}
