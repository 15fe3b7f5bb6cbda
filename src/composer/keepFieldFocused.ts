/**
 * Controls, the dialogs and menus that the composer opens, and errors, whose text can be selected to
 * copy it.
 */
const takesFocus =
  'a, button, input, label, select, textarea, dialog, [role="dialog"], [role="menu"], [role="alert"]';

const findPressed = ({ target }: Event): Element | null =>
  target instanceof Element && target.closest('.composer') ? target : null;

/**
 * Keeps the focus in the text field when the user presses something in the composer that is no
 * enabled control. Otherwise, a double click on “Send” would close the keyboard of a phone. Returns
 * a function that stops this.
 */
export function keepFieldFocused(): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  // Disabled controls get no mouse events.
  const onPointerDown = (event: Event) => {
    if (findPressed(event)?.closest(':disabled')) event.preventDefault();
  };
  const onMouseDown = (event: Event) => {
    const pressed = findPressed(event);
    if (!pressed || pressed.closest(takesFocus)) return;
    event.preventDefault();
    // A press on a new control that ignores it lands on the box behind, which would focus the field.
    if (pressed.querySelector('[data-new="true"]')) event.stopPropagation();
  };
  document.addEventListener('pointerdown', onPointerDown, { signal });
  document.addEventListener('mousedown', onMouseDown, { signal, capture: true });
  return () => listeners.abort();
}
