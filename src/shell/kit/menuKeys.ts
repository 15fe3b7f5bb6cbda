import type { KeyboardEvent } from 'react';

/** The entries that can be chosen now; a narrow window may leave some out. */
export const listMenuEntries = (menu: Element): HTMLElement[] =>
  [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:enabled')].filter(
    (entry) => entry.checkVisibility?.() !== false,
  );

/** For the element with the role "menu": arrows, Home and End walk through it, Tab leaves it. */
export function answerMenuKey(event: KeyboardEvent<HTMLElement>, onClose: () => void): void {
  if (event.key === 'Tab') onClose();
  const entries = listMenuEntries(event.currentTarget);
  const now = entries.indexOf(document.activeElement as HTMLElement);
  const next = {
    ArrowDown: (now + 1) % entries.length,
    ArrowUp: (now <= 0 ? entries.length : now) - 1,
    Home: 0,
    End: entries.length - 1,
  }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  entries[next]?.focus();
}
