let lastFocused: EventTarget | null = null;

if (typeof document !== 'undefined') {
  document.addEventListener('focusin', ({ target }) => {
    lastFocused = target;
  });
}

/**
 * Returns the control in `container` that has the focus, or that lost it because it was disabled.
 * Some browsers remove the focus at once, others in the next frame.
 */
export function findFocusedControl(container: Element | null): HTMLElement | null {
  const { activeElement, body } = document;
  const hasLostFocus =
    activeElement === body &&
    lastFocused instanceof HTMLElement &&
    lastFocused.matches(':disabled');
  const focused = hasLostFocus ? lastFocused : activeElement;
  return focused instanceof HTMLElement && container?.contains(focused) ? focused : null;
}
