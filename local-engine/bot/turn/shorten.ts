/** Cuts a text and states how many characters are missing. */
export const shorten = (text: string, maxLength: number): string =>
  text.length <= maxLength
    ? text
    : `${text.slice(0, maxLength)}\n[… ${text.length - maxLength} more characters were left out]`;
