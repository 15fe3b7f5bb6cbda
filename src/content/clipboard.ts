import { findTopDialog } from '../shell/kit/findTopDialog';

/**
 * Copies through a field of the page. Behind an open window nothing can be selected, so the field
 * stands inside it.
 */
function copyThroughField(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position:fixed;top:0;opacity:0';
  const focused = document.activeElement;
  findTopDialog().append(field);
  try {
    field.focus({ preventScroll: true });
    field.select();
    // The command calls itself a success also when there was nothing to copy.
    return document.activeElement === field && document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
}

/** Copies a text and tells how; "manual" leaves it to the user. */
export async function copyWithMethod(
  text: string,
): Promise<'clipboard' | 'execCommand' | 'manual'> {
  try {
    await navigator.clipboard.writeText(text);
    return 'clipboard';
  } catch {
    // Without permission or a secure connection the old way may still work.
    return copyThroughField(text) ? 'execCommand' : 'manual';
  }
}

/** Copies a text and tells whether it worked. */
export const writeClipboardText = async (text: string): Promise<boolean> =>
  (await copyWithMethod(text)) !== 'manual';
