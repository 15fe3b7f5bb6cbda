import { type RefObject, useLayoutEffect, useRef } from 'react';
import { findFocusedControl } from './findFocusedControl';

/** Does nothing if the user has gone on to another control. */
function focusButton(list: HTMLElement | null, button?: HTMLElement | null): void {
  const { activeElement } = document;
  if (activeElement !== button && !activeElement?.contains(list)) return;
  // If the button is still disabled, the list itself gets the focus. An option often stays
  // disabled after it was chosen.
  (button?.matches(':enabled') ? button : list)?.focus({ preventScroll: true });
}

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
  const pressed = useRef<{ button: HTMLElement; place: number } | null>(null);
  useLayoutEffect(() => {
    if (isBusy) {
      const button = findFocusedControl(list.current);
      const rows = [...(list.current?.querySelectorAll(rowSelector) ?? [])];
      const place = rows.findIndex((row) => row.contains(button));
      pressed.current = button && place >= 0 ? { button, place } : null;
    } else if (pressed.current?.button.isConnected) {
      focusButton(list.current, pressed.current.button);
    }
  }, [isBusy, rowSelector]);
  // Runs after each render, because an event may remove the row only after the action has ended.
  useLayoutEffect(() => {
    if (isBusy || !pressed.current || pressed.current.button.isConnected) return;
    const rows = list.current?.querySelectorAll(rowSelector) ?? [];
    const row = rows[Math.min(pressed.current.place, rows.length - 1)];
    pressed.current = null;
    focusButton(list.current, row?.querySelector<HTMLElement>('button:last-child'));
  });
  return list;
}
