let waiting: HTMLElement | null = null;
let watcher: MutationObserver | undefined;

/** Gives the focus to a button that is disabled now, once it can be pressed. Only the last counts. */
export function focusWhenEnabled(button: HTMLElement | null): void {
  waiting = button;
  watcher?.disconnect();
  if (!button) return;
  watcher ??= new MutationObserver(() => {
    // Who has gone on to another place stays there.
    if (waiting?.matches(':enabled') && document.activeElement === document.body) {
      waiting.focus({ preventScroll: true });
    }
  });
  watcher.observe(button, { attributeFilter: ['disabled'] });
}

/** A button that is disabled while it works loses the focus, and would leave the keyboard nowhere. */
export function returnFocusToButtons(): void {
  document.addEventListener('pointerdown', () => focusWhenEnabled(null), true);
  document.addEventListener('focusin', ({ target }) =>
    focusWhenEnabled(target instanceof HTMLButtonElement ? target : null),
  );
}
