const currencyCodes = [...Intl.supportedValuesOf('currency'), 'BTC', 'ETH', 'USDT', 'USDC'];
const currencyNames =
  'руб(?:\\.|л\\p{L}+)?|р\\.|грн|тенге|zł|Kč|[Kk]r\\.?|Ft|lei|лв|Fr\\.|TL|Rp|Rs\\.?|[Ee]uros?|[Dd]ollars?|元|円|원';
const currencyPattern = `(?:(?:(?<!\\p{L})[A-Z]{1,3})?\\p{Sc}|(?<!\\p{L})(?:${currencyCodes.join('|')}|${currencyNames})(?!\\p{L}))`;
/**
 * Matches a number whose digits are grouped by punctuation or spaces, as in "1.000,00", "1 000" and
 * "12.–". All parts have a limit, because pages can contain endless numbers.
 */
const numberPattern =
  "(?<!\\d)\\d{1,20}(?:[.,'’٫٬]\\d{1,20}|\\s\\d{3}(?!\\d)){0,9}(?:[.,][-–—])?(?![.,]?\\d)";

/** The mark stands behind an amount that has been chosen. */
export const amount = new RegExp(
  `(?:${currencyPattern}\\s?${numberPattern}|${numberPattern}\\s?${currencyPattern})(?: ✓)?`,
  'gu',
);
export const currency = new RegExp(`^${currencyPattern}$`, 'u');
export const number = new RegExp(`^${numberPattern}$`, 'u');

/** Unlike `test()`, it always begins at the start of the text. */
export const has = (text: string, pattern: RegExp): boolean => text.search(pattern) >= 0;
