/**
 * Counts lines without counting a final line break as another line: "a\n" gives 1, "a\n\n" gives
 * 2.
 */
export const countLines = (text: string): number =>
  text ? text.replace(/\n$/, '').split('\n').length : 0;
