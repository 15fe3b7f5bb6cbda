import { decodeAddress } from './addressText';

/** What counts clicks tells where somebody comes from, and not who it is. */
const clickCounters =
  /^(?:utm_|mtm_|pk_|mc_|gad_|_g[al]$|ved$|usg$|gclsrc|srsltid|igsh|ref(?:_|err)|aff|tag$|campaign)|cl(?:i?c?k)?_?(?:id|ref)$/i;

const codeNames =
  /(?:^|[ _.-])(?:(?<!(?:zip|post|postal|country)[ _.-])code|ticket|key|secret|pin|pwd|pass(?:word)?|otp|sig(?:nature)?|auth|session|sid|jwt|sso|invite)$|token$|saml|assertion/i;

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

/**
 * Whether an address has a code that its page does not offer to everybody, as a booking does.
 * `publicAddress` is the one that the page gives search engines.
 */
export function isForOneReader(address: string, publicAddress: string): boolean {
  const { pathname } = new URL(address);
  const isPrivate = (code: string) => !publicAddress.includes(code);
  if (listCodes(decodeAddress(pathname)).some(isPrivate)) return true;
  // On a page for everybody, most of the rest counts clicks or chooses a colour.
  const publicPath = URL.parse(publicAddress.split(' ')[0] ?? '')?.pathname;
  const isListed =
    publicPath !== undefined && publicPath !== '/' && pathname.startsWith(publicPath);
  const isPersonal = (code: string) => /@|^[A-Z]+$/.test(code);
  return listNamedValues(address).some(([name, value]) => {
    const codes = listCodes(decodeAddress(value || name)).filter(isPrivate);
    const isNamed = isCodeName(name) && value !== '' && isPrivate(value);
    return isNamed || (isListed ? codes.some(isPersonal) : codes.length > 0);
  });
}
