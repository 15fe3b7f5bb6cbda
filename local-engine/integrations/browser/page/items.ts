import { isButton } from './controls';
import { getText } from './dom';

const rows = '[role=row], [role=gridcell], [role=treeitem], [role=tab]';
const ticks = ':is([type=checkbox], [role=checkbox])';
const choices =
  'select, [role=option], [role^=menuitem], [role=switch], [role=radio], [type=radio]';

/** A letter says in several places who has sent it, and about what. What is done with one has one name. */
const MIN_WORDS = 4;
const MIN_PARTS = 2;

/** Whether a press opens, selects or ticks off an entry, such as a letter, a folder or a task. */
export function isItem(pressed: Element): boolean {
  // The window for choosing a file sends none yet.
  if (pressed.matches(`${rows}, [type=file]`)) return true;
  if (pressed.matches(ticks)) return pressed.closest(`li, tr, article, ${rows}`) !== null;
  const isControl = pressed.matches('button, input, [role=button]') && isButton(pressed);
  if (isControl || pressed.matches(choices)) return false;
  const parts = [...pressed.querySelectorAll('*')].filter(
    (one) => one.childElementCount === 0 && getText(one) !== '',
  );
  return parts.length >= MIN_PARTS && getText(pressed).split(' ').length >= MIN_WORDS;
}
