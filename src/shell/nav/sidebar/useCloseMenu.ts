/*
 * Listens on the whole document for presses and keys while the menu is open, and removes both
 * listeners when it closes or the component unmounts. The close callback is read from a ref, so
 * passing a new function on each render does not register the listeners again.
 */
import { type RefObject, useEffect, useRef } from 'react';

/** While a menu is open, a press outside it, Escape and leaving it with Tab close it. */
export function useCloseMenu(
  isOpen: boolean,
  menu: RefObject<HTMLElement | null>,
  close: () => void,
): void {
  const latest = useRef(close);
  useEffect(() => {
    latest.current = close;
  });
  useEffect(() => {
    if (!isOpen) return;
    const onPointerDown = (event: PointerEvent) => {
      if (!menu.current?.contains(event.target as Node)) latest.current();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      // Tab keeps its default action, so the focus still moves on while the menu closes.
      if (event.key === 'Tab') latest.current();
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      latest.current();
    };
    document.addEventListener('pointerdown', onPointerDown);
    document.addEventListener('keydown', onKeyDown);
    return () => {
      document.removeEventListener('pointerdown', onPointerDown);
      document.removeEventListener('keydown', onKeyDown);
    };
  }, [isOpen, menu]);
}
