import { type RefObject, useLayoutEffect, useRef } from 'react';
import { focusedIn } from './focusedIn';

/**
 * A button loses the focus while its row of a list is worked on, and the row may leave the list.
 * Afterwards the button has the focus again, or the one that took its place, or the list itself.
 */
export function useSteadyFocus<List extends HTMLElement>(
  isBusy: boolean,
  row = 'li',
): RefObject<List | null> {
  const list = useRef<List>(null);
  const left = useRef<{ button: HTMLElement; place: number } | null>(null);
  useLayoutEffect(() => {
    const rows = [...(list.current?.querySelectorAll(row) ?? [])];
    if (isBusy) {
      const button = focusedIn(list.current);
      const place = rows.findIndex((one) => one.contains(button));
      left.current = button && place >= 0 ? { button, place } : null;
      return;
    }
    if (!left.current) return;
    const { button, place } = left.current;
    left.current = null;
    if (document.activeElement?.matches(':enabled')) return;
    const next =
      rows[Math.min(place, rows.length - 1)]?.querySelector<HTMLElement>('button:last-child');
    const wanted = button.isConnected ? button : next;
    // What has been chosen can often not be pressed again.
    (wanted?.matches(':enabled') ? wanted : list.current)?.focus();
  }, [isBusy, row]);
  return list;
}
