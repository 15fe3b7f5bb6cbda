import type { KeyboardEvent } from 'react';

/** Returns the enabled entries of a menu, without those that a narrow window hides. */
export const listMenuEntries = (menu: Element): HTMLElement[] =>
  [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:enabled')].filter(
    (entry) => entry.checkVisibility?.() !== false,
  );

/**
 * The key handler of an element with the role "menu". The arrow keys, Home and End move the
 * focus. Tab closes the menu.
 */
export function handleMenuKey(event: KeyboardEvent<HTMLElement>, onClose: () => void): void {
  if (event.key === 'Tab') onClose();
  const entries = listMenuEntries(event.currentTarget);
  const current = entries.indexOf(document.activeElement as HTMLElement);
  const next = {
    ArrowDown: (current + 1) % entries.length,
    ArrowUp: (current <= 0 ? entries.length : current) - 1,
    Home: 0,
    End: entries.length - 1,
  }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  entries[next]?.focus();
}
