import { fileMarker } from '../../../../i18n/messageText';

/** Only the words of a message are there to be edited. */
export const wordsOf = (text: string): string =>
  text.includes('⟦📎 ') ? text.replace(fileMarker, '').trim() : text;

/** The edited words together with the markers of the original, so that its files go along. */
export function withFilesOf(original: string, words: string): string {
  if (words === wordsOf(original)) return original;
  return [words, ...(original.match(fileMarker) ?? [])].join('\n\n');
}
