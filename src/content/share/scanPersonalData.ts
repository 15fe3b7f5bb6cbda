export interface PersonalDataCounts {
  emails: number;
  phones: number;
  cards: number;
}

const countMatches = (text: string, pattern: RegExp, fits: (match: string) => boolean): number =>
  [...text.matchAll(pattern)].filter(([match]) => fits(match)).length;

const getDigits = (text: string): string => text.replace(/\D/g, '');

/** Validates the check digit with the Luhn algorithm. */
function isCardNumber(candidate: string): boolean {
  const digits = getDigits(candidate);
  if (/^(\d)\1*$/.test(digits)) return false;
  const sum = [...digits].reverse().reduce((total, digit, place) => {
    const value = Number(digit) * (place % 2 === 1 ? 2 : 1);
    return total + (value > 9 ? value - 9 : value);
  }, 0);
  return sum % 10 === 0;
}

function isPhoneNumber(candidate: string): boolean {
  const { length } = getDigits(candidate);
  return length >= 9 && length <= 15;
}

/** Removes styles and colours, whose digits could look like phone numbers. */
function removeStyles(html: string): string {
  const beforeEnds = html.split(/<\/style\s*>/i);
  const rest = beforeEnds.pop() ?? '';
  const kept = beforeEnds.map((part) => part.split(/<style\b/i, 1)[0]);
  return [...kept, rest].join(' ').replace(/#[0-9a-f]{3,8}\b/gi, ' ');
}

// The part before the @ is only a lookbehind, which keeps the search fast in very long words.
const email = /(?<=[\w.%+-])@[a-z0-9-]+(?:\.[a-z0-9-]+)*\.[a-z]{2,}/gi;
const card = /(?<![\d.])(?:\d[ -]?){12,18}\d(?![\d.])/g;
const phone =
  /(?<![\w.])(?:\+\d[\d\s().-]{7,18}\d|\(?\d{3}\)?[\s.-]\d{3}[\s.-]\d{2,4}(?:[\s.-]?\d{2})?)(?![\w.])/g;

/** Counts the e-mail addresses, phone numbers and card numbers in a page. */
export function scanPersonalData(html: string): PersonalDataCounts {
  const text = removeStyles(html);
  return {
    emails: countMatches(text, email, () => true),
    phones: countMatches(text, phone, isPhoneNumber),
    cards: countMatches(text, card, isCardNumber),
  };
}
