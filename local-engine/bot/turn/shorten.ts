/** The beginning of a text, and how much of it is missing. */
export const shorten = (text: string, most: number): string =>
  text.length <= most
    ? text
    : `${text.slice(0, most)}\n[… ${text.length - most} more characters were left out]`;
