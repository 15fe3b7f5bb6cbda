import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * A button loses the focus while its row is worked on, and the row may leave the list. Afterwards
 * the button has the focus again, or the row that took its place, or the list itself.
 */
export function useSteadyFocus(isBusy: boolean): RefObject<HTMLDivElement | null> {
  const list = useRef<HTMLDivElement>(null);
  const left = useRef<{ button: HTMLElement; place: number } | null>(null);
  useLayoutEffect(() => {
    const rows = [...(list.current?.querySelectorAll('li') ?? [])];
    const focused = document.activeElement as HTMLElement | null;
    if (isBusy) {
      const place = rows.findIndex((row) => row.contains(focused));
      left.current = focused && place >= 0 ? { button: focused, place } : null;
      return;
    }
    if (!left.current) return;
    const { button, place } = left.current;
    left.current = null;
    const next = rows[Math.min(place, rows.length - 1)]?.querySelector('button');
    (button.isConnected ? button : (next ?? list.current))?.focus();
  }, [isBusy]);
  return list;
}
