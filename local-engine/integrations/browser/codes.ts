import { decodeAddress } from './addressText';
import { placeQuestionWords, placeWords } from './labelWords';
import { matchOnly } from './matchWords';
import { getSite } from './site';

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
  const parts = /^(\d{1,4})([./-]) ?\d\d?\2 ?(\d\d(?:\d\d)?)$/.exec(value.trim());
  if (!parts) return false;
  const [, first = '', , last = ''] = parts;
  const written = Number(first.length === 4 ? first : last);
  const year = written < 100 ? 2000 + written : written;
  const now = new Date().getFullYear();
  // Nobody plans so far ahead that “80” is 2080.
  return year < now || year > now + 10;
}

/** A mail address, `XKWPLM`, or the number of an article, a booking or a phone, but no year. */
const codeInText = /\S@\S|\b[A-Z]{6,10}\b|\b(?!(?:19|20)\d\d\b)(?=[A-Za-z]*\d)[A-Za-z\d]{4,}/;

const daysAndTimes =
  /(?:19|20)\d\d([./-])\d\d?\1\d\d?|(?:\d\d?[./-] ?){2}(?:19|20)\d\d|\d\d?:\d\d|\b(?:19|20)\d\d\b/g;
/** Such as `1 200 000 €`. */
const millions = /^\D*\d\d?(?:\D\d{3}){2}\D*$/;

/** Whether it is a number such as the one of a phone, in whatever groups. */
const isLongNumber = (value: string): boolean =>
  !millions.test(value) && value.replace(daysAndTimes, '').replace(/\D/g, '').length >= 7;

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
 * What only counts visitors or chooses how a page looks. Some shops write where a link stood as
 * `ref=sr_1_3`.
 */
const publicPart =
  /^(?:utm_\w+|\w+clk?id|[gw]braid|mc_cid|_g[al]|srsltid|variant|colou?r|size|zip|\w*price\w*)=|^ref_?=[a-z]+_|^hash=item/i;

/** On a page for everybody, these do so too, or lead to a part of it, such as `#comment-4821`. */
const publicNumber = /^(?:\w*(?:click|search_?)id|mc_eid|[pq]id)=|^(?:[a-z]|[a-z]+[_-])\d+=$/i;

/** A parameter can be a code itself, such as `k7Qx93ab`, but neither `mp3player` nor `filter[48213]`. */
const codeAsName = /^\d{5,}$|(?<![A-Za-z\d])(?=[A-Za-z\d]{6})[A-Za-z]*\d+[A-Za-z]+\d/;

/**
 * Whether an address has a code that its page does not offer to everybody, as a booking does.
 * `publicAddress` is the one that the page gives search engines.
 */
export function isForOneReader(address: string, publicAddress: string): boolean {
  const { hostname, pathname, searchParams, hash } = new URL(address);
  const publicCodes = listCodes(publicAddress);
  const subdomain = hostname.slice(0, -getSite(address).length);
  const hasCode = subdomain.split('.').some((name) => codeAsName.test(name));
  if (hasCode && !publicAddress.includes(subdomain)) return true;
  // Some apps keep their paths behind "#".
  const pathCodes = listCodes(pathname + (/^#!?\/.*/.exec(hash)?.[0] ?? ''));
  if (pathCodes.some((code) => !publicCodes.includes(code))) return true;
  const removePublic = (text: string) =>
    decodeAddress(text).replace(/[a-z\d]+|_/gi, (word) =>
      word === '_' || publicCodes.includes(word) ? ' ' : word,
    );
  return [...searchParams, ...new URLSearchParams(hash.slice(1))].some(([name, value]) => {
    const part = `${name}=${value}`;
    if (publicPart.test(part) || (publicAddress && publicNumber.test(part))) return false;
    if (isCodeName(name) && value !== '' && !publicAddress.includes(value)) return true;
    const rest = removePublic(value || name);
    return namesSomebody(rest) || randomLetters.test(rest) || codeAsName.test(removePublic(name));
  });
}
