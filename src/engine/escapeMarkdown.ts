/**
 * Escapes a text so that Markdown shows it as it is. Closing brackets stay: without an opening one
 * they mean nothing, and a pair of escaped brackets would be a formula.
 */
export const escapeMarkdown = (text: string): string =>
  text
    .replace(/[\\`*~[<>|$]|&(?=#?\w+;)|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/gu, '\\$&')
    // Headings, lists and underlines, which begin a line.
    .replace(/^([ \t]*\d*)(?=[-+=#.)])/gm, '$1\\');
