import { collapseText } from './migration/text';

/**
 * Escapes a text so that Markdown shows it as it is. Closing brackets stay: without an opening one
 * they mean nothing, and a pair of escaped brackets would be a formula.
 */
export const escapeMarkdown = (text: string): string =>
  text
    .replace(/[\\`*~[<>|$]|&(?=#?\w+;)|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/gu, '\\$&')
    // Headings, lists and underlines, which begin a line.
    .replace(/^([ \t]*\d*)(?=[-+=#.)])/gm, '$1\\');

/**
 * Writes a name or other foreign text into a line of Markdown. Addresses in it do not become links,
 * because our Markdown looks for links first and removes the zero-width character afterwards.
 */
export const toMarkdown = (text: string): string =>
  escapeMarkdown(collapseText(text)).replace(/https?:(?=\/\/)|www(?=\.)/gi, '$&\ufeff');
