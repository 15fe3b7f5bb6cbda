import { decodeAddress } from './addressText';

/** What counts clicks tells where somebody comes from, and not who it is. */
const clickCounters =
  /^(?:utm_|mtm_|pk_|mc_|gad_|_g[al]$|ved$|usg$|gclsrc|srsltid|igsh|ref(?:_|err)|aff|tag$|campaign)|cl(?:i?c?k)?_?(?:id|ref)$/i;

const codeNames =
  /(?:^|[ _.-])(?:(?<!(?:zip|post|postal|country)[ _.-])code|ticket|key|secret|pin|pwd|pass(?:word)?|otp|sig(?:nature)?|auth|session|sid|jwt|sso|hash|invite)$|token$|saml|assertion/i;

/** Whether a name stands for something that lets people in. A label may end with a colon or a star. */
export const isCodeName = (name: string): boolean =>
  codeNames.test(name.replace(/(?<![^\p{L}\p{N}])[^\p{L}\p{N}]+$/u, ''));

/** Where digits and letters, or small letters and capitals, meet. Words have few such places. */
const countChanges = (text: string): number =>
  (text.match(/\d(?=[A-Za-z])|[A-Za-z](?=\d)|[a-z](?=[A-Z])/g) ?? []).length;

const isYear = (word: string): boolean => /^(?:19|20)\d\d$/.test(word);

/**
 * Returns what may stand for one thing or person, such as a mail address, the number of an article, a
 * booking or a phone, `XKWPLM` or `kQxWpLmZ`.
 */
export const listCodes = (text: string): string[] =>
  (text.match(/[^\s/?&=@]+@[^\s/?&=]+|[a-z\d]{4,}/gi) ?? []).filter(
    (word) =>
      word.includes('@') ||
      (/\d/.test(word) && !isYear(word)) ||
      /^[A-Z]{6,10}$/.test(word) ||
      countChanges(word) >= 3,
  );

const placeWords = [
  'choose|enter|your|or|code|city|town|zip|postcode|postal|location|starting|start|point|from|to|where',
  'destination|airport|station|oder|ort|stadt|plz|postleitzahl|standort|ziel|von|nach|bahnhof|flughafen',
  'ваш|или|город|индекс|откуда|куда|вокзал|станция|аэропорт',
].join('|');
const placeName = new RegExp(`^(?:(?:${placeWords})(?:[^\\p{L}]+|$))+$`, 'iu');

/** Whether a field asks for a place, such as the one of the weather. That names nobody. */
export const isPlace = (name: string, value: string): boolean =>
  placeName.test(name) && !value.includes('@');

/** Whether it is a date of an earlier year, in any order. */
function isPastDate(value: string): boolean {
  const isDate = /^\d{1,4}([./-])\d\d?\1\d{1,4}$/.test(value.trim());
  const [year] = value.match(/(?:19|20)\d\d/) ?? [];
  return isDate && year !== undefined && Number(year) < new Date().getFullYear();
}

/**
 * Whether a site can know by a value who comes. Such are a mail address, a date of birth, and the number
 * of an order.
 */
export const namesSomebody = (value: string): boolean =>
  isPastDate(value) || listCodes(value).length > 0;

const listNamedValues = (address: string): [name: string, value: string][] => {
  const { searchParams, hash } = new URL(address);
  return [...searchParams, ...new URLSearchParams(hash.slice(1))].filter(
    ([name]) => !clickCounters.test(name),
  );
};

const listCodesIn = (address: string) => {
  const values = listNamedValues(address).map(([name, value]) => value || name);
  return {
    path: listCodes(decodeAddress(new URL(address).pathname)),
    others: values.map(decodeAddress).flatMap(listCodes),
  };
};

/** Whether an address has a code that its page does not offer to everybody, as a booking does. */
export function isForOneReader(address: string, publicAddress: string): boolean {
  const { path, others } = listCodesIn(address);
  const isNamed = listNamedValues(address).some(([name, value]) => isCodeName(name) && value);
  // What stands behind the number of an article only counts or sorts.
  const codes = path.length > 0 ? path : others;
  return isNamed || !codes.every((code) => publicAddress.includes(code));
}
