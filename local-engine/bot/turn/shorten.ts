/** Cuts a text and states how many characters are missing. */
export const shorten = (text: string, maxLength: number): string =>
  text.length <= maxLength
    ? text
    : `${text.slice(0, maxLength)}\n[… ${text.length - maxLength} more characters were left out]`;

const MAX_NAMES = 5;

/** Lists the first of many names. */
export const shortenList = (names: string[]): string =>
  names.slice(0, MAX_NAMES).join(', ') + (names.length > MAX_NAMES ? ' …' : '');
