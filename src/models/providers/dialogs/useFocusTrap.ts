/*
 * Moves focus into a dialog when it mounts, wraps Tab at its edges, handles Escape and returns
 * focus to the earlier element on unmount. One document listener does the key handling, through an
 * effect event that reads the current props.
 */
import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { useKeepFocus } from '../../../shell/kit/useKeepFocus';

const controls =
  'button:enabled, input:enabled, textarea:enabled, select:enabled, a[href], [tabindex="0"]';

/**
 * Where checkVisibility doesn't exist, the call gives undefined and the element counts as visible.
 */
const listStops = (dialog: HTMLElement) =>
  [...dialog.querySelectorAll<HTMLElement>(controls)].filter(
    (element) => element.checkVisibility?.() !== false,
  );

function keepInside(dialog: HTMLElement, event: KeyboardEvent): void {
  const stops = listStops(dialog);
  const [first, last] = [stops[0] ?? dialog, stops.at(-1) ?? dialog];
  const focused = document.activeElement;
  const isAtEdge = focused === (event.shiftKey ? first : last) || focused === dialog;
  // Between the edges the browser moves focus itself. With three stops, Tab on the third goes to
  // the first, and Shift+Tab on the first goes to the third. Focus found outside the dialog is
  // pulled back in.
  if (dialog.contains(focused) && !isAtEdge) return;
  event.preventDefault();
  (event.shiftKey ? last : first).focus();
}

/**
 * Keeps the keyboard inside a dialog and gives it back afterwards. Escape closes the dialog unless
 * something runs; the window around it never hears of that key.
 */
export function useFocusTrap(onClose: () => void, isBusy: boolean): RefObject<HTMLElement | null> {
  const dialog = useKeepFocus<HTMLElement>(isBusy);
  const press = useEffectEvent((event: KeyboardEvent) => {
    // Keys pressed during text composition belong to the input method, so Escape there doesn't
    // close the dialog.
    if (event.isComposing || !dialog.current) return;
    if (event.key === 'Tab') keepInside(dialog.current, event);
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    if (!isBusy) onClose();
  });

  useLayoutEffect(() => {
    // Must be read before the focus call below, or the dialog's own field would be remembered as
    // the opener.
    const opener = document.activeElement;
    const first = dialog.current?.querySelector<HTMLElement>('[data-autofocus], [autofocus]');
    (first ?? (dialog.current && listStops(dialog.current)[0]))?.focus({ preventScroll: true });
    const onKeyDown = (event: KeyboardEvent) => press(event);
    // The capture phase lets this run before handlers on elements inside the page, so stopping
    // Escape here keeps it from them.
    document.addEventListener('keydown', onKeyDown, true);
    return () => {
      document.removeEventListener('keydown', onKeyDown, true);
      if (opener instanceof HTMLElement && opener.isConnected)
        opener.focus({ preventScroll: true });
    };
  }, [dialog]);
  return dialog;
}
