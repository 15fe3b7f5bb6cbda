import { findTopDialog } from '../shell/kit/findTopDialog';

/**
 * Copies with `execCommand` and a temporary textarea. The textarea is inside the top dialog,
 * because elements behind an open dialog cannot be selected.
 */
function copyWithTextarea(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position:fixed;top:0;opacity:0';
  const focused = document.activeElement;
  findTopDialog().append(field);
  try {
    field.focus({ preventScroll: true });
    field.select();
    // `execCommand` also returns true if nothing was selected, so the focus is checked too.
    return document.activeElement === field && document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
}

/**
 * Copies a text and returns the method that worked. "manual" means that none did and the user has
 * to copy it.
 */
export async function copyWithMethod(
  text: string,
): Promise<'clipboard' | 'execCommand' | 'manual'> {
  try {
    await navigator.clipboard.writeText(text);
    return 'clipboard';
  } catch {
    // `execCommand` may work without the clipboard permission or a secure connection.
    return copyWithTextarea(text) ? 'execCommand' : 'manual';
  }
}

/** Copies a text and resolves to whether it worked. */
export const writeClipboardText = async (text: string): Promise<boolean> =>
  (await copyWithMethod(text)) !== 'manual';
