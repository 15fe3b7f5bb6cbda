import { fileMarker } from '../i18n/messageText';

/** Of a table only its cells are left. */
export const readCells = (text: string): string =>
  text.replace(/^(?=[ :-]*\|)[ |:-]*$|^ *\| *|(?<! ) *\| *$/gm, '').replace(/(?<! ) *\| */g, ' · ');

/** A message in one line, without the marks that only its own place draws. */
export function plainWords(text: string): string {
  const words = text
    .replace(fileMarker, '$1')
    // The line that opens a piece of code names only its language.
    .replace(/^[ >]*(?:`{3,}|~{3})[^\n`]*$/gm, '')
    // Of a page only what it says is left.
    .replace(/<(style|script)\b[\s\S]*?(<\/\1>|$)|<!?\/?[a-z]\w*\b(?!:)[^<>]*>?/gi, ' ');
  return (
    readCells(words)
      .replace(/!?\[([^\]\n]{0,300})\]\([^)[\s]{0,2048}\)/g, '$1')
      .replace(/[*`~]+/g, '')
      // Within a name an underscore is a letter.
      .replace(/(?<![\p{L}\p{N}])_+|_+(?![\p{L}\p{N}_])/gu, ' ')
      .replace(/[#>[\]\s]+/g, ' ')
      .trim()
  );
}
