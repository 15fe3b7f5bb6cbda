/** Controls, and the dialogs and menus that the composer opens. */
const takesFocus =
  'a, button, input, label, select, textarea, dialog, [role="dialog"], [role="menu"]';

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
    // The whole box looks like a text field, so a press between the controls focuses the field. A
    // new control that ignores the press lies there as well.
    const isBetween = pressed.matches('.composer, .composer-bottom, .composer-hint');
    if (isBetween && !pressed.querySelector('[data-new="true"]'))
      pressed.closest('.composer')?.querySelector('textarea')?.focus();
  };
  document.addEventListener('pointerdown', onPointerDown, { signal });
  document.addEventListener('mousedown', onMouseDown, { signal });
  return () => listeners.abort();
}
