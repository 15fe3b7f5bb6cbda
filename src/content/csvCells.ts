/**
 * Puts an apostrophe before a text that starts like a formula, because a spreadsheet would run it.
 */
export const escapeFormula = (text: string): string =>
  /^(\s*[=+\-@]|[\t\r])/.test(text) ? `'${text}` : text;

/** Formats a text as a cell of a table whose columns are separated by commas. */
export function toCsvCell(text: string): string {
  const safe = escapeFormula(text);
  return /[",\r\n]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}
