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

/** Returns the numbers of a date. */
const readDate = (text: string): number[] | undefined =>
  /^\d{1,4}([-./])\d{1,2}\1\d{1,4}$/.test(text.trim())
    ? text.match(/\d+/g)?.map(Number)
    : undefined;

/** Whether two dates are the same, in whatever order. "5/1/2027" is in May for some, and in January for others. */
function isSameDate(held: number[], written: number[]): boolean {
  const [first = 0, second = 0] = written;
  const isUnclear = first <= 12 && second <= 12 && first !== second;
  const [one, other] = [held, written].map((numbers) =>
    (isUnclear ? numbers : numbers.toSorted()).join(),
  );
  return one === other;
}

/**
 * Whether a field holds a text. Pages add the code of the country to a phone number, and "https://" to
 * an address.
 */
export function holdsText(value: string, text: string): boolean {
  // Without its sign, "49:90" would be a hundred times as much. Longer numbers are those of accounts and phones.
  const isShort = text.replace(/\D/g, '').length < 6;
  if (isShort && /\d[:/-]\d/.test(text) && /^\d+$/.test(value.trim())) return false;
  const [held, written] = [readDate(value), readDate(text)];
  if (held && written) return isSameDate(held, written);
  // "1.125" can be a little more than one.
  if (/\d[.,]\d{3}(?!\d)/.test(text) && !/\d\D\d{3}(?!\d)/.test(value)) return false;
  const [shown, wanted] = [simplify(value), simplify(text)];
  const isPhone = /^\+\d+$/.test(value.replace(/[\s().-]/g, '')) && /^\d{6,}$/.test(wanted);
  return shown === wanted || (isPhone && shown.endsWith(wanted));
}
