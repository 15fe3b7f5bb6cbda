import { mediaMatches } from '../../../shell/device/probe';

/** Lets the user go on writing in the open room, after what stands there. */
export function focusRoomField(): void {
  // On a phone it would open the keyboard.
  if (!mediaMatches('(pointer: fine)')) return;
  const field = document.querySelector<HTMLTextAreaElement>('[data-r20a-input]');
  field?.focus();
  field?.setSelectionRange(field.value.length, field.value.length);
}
