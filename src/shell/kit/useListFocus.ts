import { type RefObject, useLayoutEffect, useRef } from 'react';
import { findFocusedControl } from './findFocusedControl';

/**
 * Keeps the focus in a list while one of its rows is being changed. The pressed button loses the
 * focus when it is disabled, and its row may be removed. Afterwards the same button gets the
 * focus, or the button that has taken its place, or the list itself.
 */
export function useListFocus<List extends HTMLElement>(
  isBusy: boolean,
  rowSelector = 'li',
): RefObject<List | null> {
  const list = useRef<List>(null);
  const left = useRef<{ button: HTMLElement; place: number } | null>(null);
  useLayoutEffect(() => {
    const rows = [...(list.current?.querySelectorAll(rowSelector) ?? [])];
    if (isBusy) {
      const button = findFocusedControl(list.current);
      const index = rows.findIndex((one) => one.contains(button));
      left.current = button && index >= 0 ? { button, place: index } : null;
      return;
    }
    if (!left.current) return;
    const { button, place: index } = left.current;
    left.current = null;
    if (document.activeElement?.matches(':enabled')) return;
    const next =
      rows[Math.min(index, rows.length - 1)]?.querySelector<HTMLElement>('button:last-child');
    const wanted = button.isConnected ? button : next;
    // If the button is still disabled, the list itself gets the focus. An option often stays
    // disabled after it was chosen.
    (wanted?.matches(':enabled') ? wanted : list.current)?.focus();
  }, [isBusy, rowSelector]);
  return list;
}
