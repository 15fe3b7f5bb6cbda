import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * A button loses the focus while its row of a list is worked on, and the row may leave the list.
 * Afterwards the button has the focus again, or the one that took its place.
 */
export function useSteadyFocus<List extends HTMLElement>(
  busyId: string | null,
): RefObject<List | null> {
  const list = useRef<List>(null);
  const left = useRef({ button: null as Element | null, place: -1 });
  useLayoutEffect(() => {
    const rows = [...(list.current?.children ?? [])];
    const focused = document.activeElement;
    if (busyId !== null) {
      left.current = { button: focused, place: rows.findIndex((row) => row.contains(focused)) };
      return;
    }
    const { button, place } = left.current;
    if (place < 0 || focused?.matches('button, input, textarea')) return;
    const next = rows[Math.min(place, rows.length - 1)]?.querySelector('button:last-child');
    const target = button?.isConnected ? button : next;
    if (target instanceof HTMLElement) target.focus();
  }, [busyId]);
  return list;
}
