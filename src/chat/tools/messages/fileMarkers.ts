import { fileMarkerPattern } from '../../../i18n/messageText';

/**
 * Removes the markers of attached files (`⟦📎 …⟧`) from a message, for example to edit its text.
 */
export const removeFileMarkers = (text: string): string =>
  text.includes('⟦📎 ') ? text.replace(fileMarkerPattern, '').trim() : text;

/**
 * Appends the file markers of the original message to the edited text, so that the files are sent
 * again.
 */
export function restoreFileMarkers(original: string, editedText: string): string {
  if (editedText === removeFileMarkers(original)) return original;
  return [editedText, ...(original.match(fileMarkerPattern) ?? [])].join('\n\n');
}
