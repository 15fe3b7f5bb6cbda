import { getText } from './dom';

const rows =
  'li:not([role]), tr, article, [role=row], [role=gridcell], [role=listitem], [role=article], [role=treeitem]';
/** The window for choosing a file sends none yet. */
const items = `:is(${rows}, [role=tab], [role=link]:not(a), [type=file])`;
const ticks = ':is([type=checkbox], [role=checkbox])';

/** A letter has at least a sender, a subject and a time. A choice in a menu may have an explanation. */
const MIN_PARTS = 3;

/** Whether a press opens, selects or ticks off an entry, such as a letter, a folder or a task. */
export function isItem(pressed: Element): boolean {
  if (pressed.matches(items)) return true;
  if (pressed.matches(ticks)) return pressed.closest(rows) !== null;
  if (pressed.matches('[role^=menuitem]')) return false;
  const parts = [...pressed.querySelectorAll('*')].filter(
    (one) => one.childElementCount === 0 && getText(one) !== '',
  );
  return parts.length >= MIN_PARTS;
}
