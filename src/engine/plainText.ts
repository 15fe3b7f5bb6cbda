import { fileMarkerPattern } from '../i18n/messageText';

/** Removes the lines and borders of Markdown tables and keeps the text of their cells. */
export const joinTableCells = (text: string): string =>
  text.replace(/^(?=[ :-]*\|)[ |:-]*$|^ *\| *|(?<! ) *\| *$/gm, '').replace(/(?<! ) *\| */g, ' · ');

/** Converts a message to one line of text without Markdown and HTML. */
export function toPlainText(text: string): string {
  const withoutHtml = text
    .replace(fileMarkerPattern, '$1')
    // The opening line of a code block contains only the language.
    .replace(/^[ >]*(?:`{3,}|~{3})[^\n`]*$/gm, '')
    // Keeps only the text of HTML.
    .replace(/<(style|script)\b[\s\S]*?(<\/\1>|$)|<!?\/?[a-z]\w*\b(?!:)[^<>]*>?/gi, ' ');
  return (
    joinTableCells(withoutHtml)
      .replace(/!?\[([^\]\n]{0,300})\]\([^)[\s]{0,2048}\)/g, '$1')
      .replace(/[*`~]+/g, '')
      // An underscore inside a name is not Markdown.
      .replace(/(?<![\p{L}\p{N}])_+|_+(?![\p{L}\p{N}_])/gu, ' ')
      .replace(/[#>[\]\s]+/g, ' ')
      .trim()
  );
}
