let lastFocused: EventTarget | null = null;

if (typeof document !== 'undefined') {
  document.addEventListener('focusin', ({ target }) => {
    lastFocused = target;
  });
}

/**
 * The control inside `container` that has the focus, or had it until it was disabled: some browsers
 * take the focus away at once, others with the next frame.
 */
export function focusedIn(container: Element | null): HTMLElement | null {
  const { activeElement, body } = document;
  const isTaken =
    activeElement === body &&
    lastFocused instanceof HTMLElement &&
    lastFocused.matches(':disabled');
  const focused = isTaken ? lastFocused : activeElement;
  return focused instanceof HTMLElement && container?.contains(focused) ? focused : null;
}
