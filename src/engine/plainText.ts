import { fileMarkerPattern } from '../i18n/messageText';

/** Removes the lines and borders of Markdown tables and keeps the text of their cells. */
export const joinTableCells = (text: string): string =>
  text.replace(/^(?=[ :-]*\|)[ |:-]*$|^ *\| *|(?<! ) *\| *$/gm, '').replace(/(?<! ) *\| */g, ' · ');

/** How far the characters that Markdown escapes are moved, so that they do not count as Markdown. */
const OFFSET = 0xe100;
const move = (character: string, by: number) => String.fromCharCode(character.charCodeAt(0) + by);

/** Converts a message to one line of text without Markdown and HTML. */
export function toPlainText(text: string): string {
  const withoutHtml = text
    .replace(
      /\ufeff|\\(?=\[)|\\([!-/:-@[-`{-~])/g,
      (_, escaped = '') => escaped && move(escaped, OFFSET),
    )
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
      .replace(/[\ue121-\ue17e]/g, (moved) => move(moved, -OFFSET))
  );
}
