/**
 * Pages group digits, change capitals, and write "5.1." as "05.01." and "50" as "50,00 €". But "1.50"
 * must not become "150", nor "-5" "5".
 */
const simplify = (text: string): string =>
  text
    .toLowerCase()
    .replace(/\s|^https?:\/\//g, '')
    .replace(/(?<![\d.,])0+(?=\d)|(?<=\d[.,/-])0+(?=\d[.,/-])/g, '')
    .replace(/[.,]0{1,2}(?=\D*$)|(?<=[.,]\d)0(?=\D*$)/, '')
    .replace(/[.,](?=\d{1,2}\D*$)/, '·')
    .replace(/^[-−](?=\d)/, '·')
    .replace(/[^\p{L}\p{N}·]/gu, '');

/** Returns the numbers of a date, which people write in another order than machines. */
const readDate = (text: string): string | undefined =>
  /^\d{1,4}([-./])\d{1,2}\1\d{1,4}$/.test(text.trim())
    ? text.match(/\d+/g)?.map(Number).sort().join()
    : undefined;

/**
 * Whether a field holds a text. Pages add the code of the country to a phone number, and "https://" to
 * an address.
 */
export function holdsText(value: string, text: string): boolean {
  const date = readDate(text);
  if (date && date === readDate(value)) return true;
  // "1.125" can be a little more than one.
  if (/\d[.,]\d{3}(?!\d)/.test(text) && !/\d\D\d{3}(?!\d)/.test(value)) return false;
  const [held, written] = [simplify(value), simplify(text)];
  const isPhone = /^\+\d+$/.test(value.replace(/[\s().-]/g, '')) && /^\d{6,}$/.test(written);
  return held === written || (isPhone && held.endsWith(written));
}
