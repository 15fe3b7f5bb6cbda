const dialogSelector = 'dialog[open], [role="dialog"][aria-modal="true"]';

/** How long a dialog takes to close. */
const CLOSING_MS = 50;

const countDialogs = (): number => document.querySelectorAll(dialogSelector).length;

export const hasOpenDialog = (): boolean => countDialogs() > 0;

/**
 * Closes the newest dialog as the Escape key does, so it may first ask about unsaved input. Returns
 * false if none is open.
 */
export function closeTopDialog(): boolean {
  const dialog = [...document.querySelectorAll(dialogSelector)].at(-1);
  if (!dialog) return false;
  const init = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true };
  const isUnhandled = dialog.dispatchEvent(new KeyboardEvent('keydown', init));
  if (isUnhandled && dialog instanceof HTMLDialogElement && dialog.open) {
    dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
  }
  return true;
}

/** Closes all dialogs, unless one stays open, for example because it asks about unsaved input. */
export async function closeDialogs(): Promise<void> {
  for (let count = countDialogs(); closeTopDialog(); count = countDialogs()) {
    await new Promise((resolve) => setTimeout(resolve, CLOSING_MS));
    if (countDialogs() >= count) return;
  }
}
