import { decodeAddress } from './addressText';
import { placeQuestionWords, placeWords } from './labelWords';
import { matchOnly } from './matchWords';

const codeNames =
  /(?:^|[ _.-])(?:(?<!(?:zip|post|postal|country)[ _.-])code|ticket|key|secret|pin|pwd|pass(?:word)?|otp|sig(?:nature)?|auth|session|sid|jwt|sso|invite)$|token$|saml|assertion/i;

/** Whether a name stands for something that lets people in. A label may end with a colon or a star. */
export const isCodeName = (name: string): boolean =>
  codeNames.test(name.replace(/(?<![^\p{L}\p{N}])[^\p{L}\p{N}]+$/u, ''));

const isPlaceName = matchOnly([placeWords], placeQuestionWords);

/** Whether a field asks for a place, such as the one of the weather. That names nobody. */
export const isPlace = (name: string, value: string): boolean =>
  isPlaceName(name) && !value.includes('@');

/** Whether it is a date of an earlier year, in any order. */
function isPastDate(value: string): boolean {
  const isDate = /^\d{1,4}([./-])\d\d?\1\d{1,4}$/.test(value.trim());
  const [year] = value.match(/(?:19|20)\d\d/) ?? [];
  return isDate && year !== undefined && Number(year) < new Date().getFullYear();
}

/** A mail address, `XKWPLM`, or the number of an article, a booking or a phone, but no year. */
const codeInText = /\S@\S|\b[A-Z]{6,10}\b|\b(?!(?:19|20)\d\d\b)(?=[A-Za-z]*\d)[A-Za-z\d]{4,}/;

/** Whether it is a number such as the one of a phone, in whatever groups. Amounts and days are shorter. */
const isLongNumber = (value: string): boolean =>
  value.replace(/\b(?:19|20)\d\d\b|\D/g, '').length >= 9;

/**
 * Whether a site can know by a value who comes. Such are a mail address, a date of birth, and the number
 * of an order.
 */
export const namesSomebody = (value: string): boolean =>
  isPastDate(value) || isLongNumber(value) || codeInText.test(value);

/** Whether a search can find a booking or a parcel: it is for a number or code, without other words. */
export const findsSomebody = (value: string): boolean =>
  !/\p{L}\s|\s\p{L}/u.test(value) && namesSomebody(value);

/** Returns what is no plain word: numbers, words with digits or capitals within, and the "@" of mails. */
const listCodes = (text: string): string[] =>
  (decodeAddress(text).match(/@|[a-z\d]+/gi) ?? []).filter((word) =>
    /@|\d{3}|\d[A-Za-z]|[A-Za-z][A-Z\d]/.test(word),
  );

/** Letters in random case, such as `kQxWpLmZ`, but neither `priceAsc` nor `iPhone`. */
const randomLetters = /\b(?=[A-Za-z]{6})[A-Za-z]*[a-z][A-Z][a-z]?[A-Z]/;

/**
 * What only counts visitors, chooses how a page looks, or leads to a part of it, such as
 * `#comment-4821`. Some shops write where a link stood as `ref=sr_1_3`.
 */
const publicPart =
  /^(?:utm_\w+|\w*(?:cl(?:ick|k)?|search_?)id|[gw]braid|mc_[ce]id|_g[al]|srsltid|qid|pid|variant|colou?r|size|zip|\w*price\w*)=|^ref_?=[a-z]+_|^hash=item|^(?:[a-z]|[a-z]+[_-])\d+=$/i;

/** A parameter can be a code itself, such as `k7Qx93ab`, but neither `mp3player` nor `filter[48213]`. */
const codeAsName = /^\d{5,}$|(?<![A-Za-z\d])(?=[A-Za-z\d]{6})[A-Za-z]*\d+[A-Za-z]+\d/;

/**
 * Whether an address has a code that its page does not offer to everybody, as a booking does.
 * `publicAddress` is the one that the page gives search engines.
 */
export function isForOneReader(address: string, publicAddress: string): boolean {
  const { pathname, searchParams, hash } = new URL(address);
  const publicCodes = listCodes(publicAddress);
  // Some apps keep their paths behind "#".
  const pathCodes = listCodes(pathname + (/^#!?\/.*/.exec(hash)?.[0] ?? ''));
  if (pathCodes.some((code) => !publicCodes.includes(code))) return true;
  const removePublic = (text: string) =>
    decodeAddress(text).replace(/[a-z\d]+|_/gi, (word) =>
      word === '_' || publicCodes.includes(word) ? ' ' : word,
    );
  return [...searchParams, ...new URLSearchParams(hash.slice(1))].some(([name, value]) => {
    if (publicPart.test(`${name}=${value}`)) return false;
    if (isCodeName(name) && value !== '' && !publicAddress.includes(value)) return true;
    const rest = removePublic(value || name);
    return namesSomebody(rest) || randomLetters.test(rest) || codeAsName.test(removePublic(name));
  });
}
