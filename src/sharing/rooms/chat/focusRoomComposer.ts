import { mediaMatches } from '../../../shell/device/probe';

/** Focuses the text field of the open room, with the caret at the end of the draft. */
export function focusRoomComposer(): void {
  // On touch devices the focus would open the on-screen keyboard.
  if (!mediaMatches('(pointer: fine)')) return;
  const field = document.querySelector<HTMLTextAreaElement>('[data-r20a-input]');
  field?.focus();
  field?.setSelectionRange(field.value.length, field.value.length);
}
