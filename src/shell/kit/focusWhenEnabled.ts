let waiting: HTMLElement | null = null;
let watcher: MutationObserver | undefined;

/** Focuses a disabled button as soon as it is enabled. Only the last call counts. */
export function focusWhenEnabled(button: HTMLElement | null): void {
  waiting = button;
  watcher?.disconnect();
  if (!button) return;
  watcher ??= new MutationObserver(() => {
    // The user may have focused another element meanwhile.
    if (waiting?.matches(':enabled') && document.activeElement === document.body) {
      waiting.focus({ preventScroll: true });
    }
  });
  watcher.observe(button, { attributeFilter: ['disabled'] });
}

/**
 * Returns the focus to buttons that were disabled while they worked. Keyboard users would
 * otherwise lose their place.
 */
export function restoreFocusToButtons(): void {
  document.addEventListener('pointerdown', () => focusWhenEnabled(null), true);
  document.addEventListener('focusin', ({ target }) =>
    focusWhenEnabled(target instanceof HTMLButtonElement ? target : null),
  );
}
