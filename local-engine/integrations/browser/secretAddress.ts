import { decodeAddress } from './addressText';

/** What counts clicks tells where somebody comes from, and not who it is. */
const clickCounters =
  /^(?:utm_|mtm_|pk_|mc_|gad_|_g[al]$|ved$|usg$|gclsrc|srsltid|igsh|ref(?:_|err)|aff|tag$|campaign)|cl(?:i?c?k)?_?(?:id|ref)$/i;

const secretNames =
  /(?:^|[ _.-])(?:(?<!(?:zip|post|postal|country)[ _.-])code|ticket|key|secret|pwd|pass(?:word)?|otp|sig(?:nature)?|auth|session|sid|jwt|sso|hash|invite)$|token$|saml|assertion/i;

/** Where digits and letters, or small letters and capitals, meet. Words have few such places. */
const countChanges = (text: string): number =>
  (text.match(/\d(?=[A-Za-z])|[A-Za-z](?=\d)|[a-z](?=[A-Z])/g) ?? []).length;

/** Whether nobody could guess a text, such as `8fK2x0Qe71bTz4`. */
const isRandom = (text: string): boolean =>
  /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/i.test(text) ||
  (text.match(/[a-z\d]{14,}/gi) ?? []).some((word) => countChanges(word) >= 3) ||
  (text.match(/[\w-]{20,}/g) ?? []).some((word) => countChanges(word) >= 5);

/** Whether a name stands for something that lets people in. A label may end with a colon or a star. */
export const isCodeName = (name: string): boolean =>
  secretNames.test(name.replace(/(?<![^\p{L}\p{N}])[^\p{L}\p{N}]+$/u, ''));

const placeWords = [
  'choose|enter|your|or|code|city|town|zip|postcode|postal|location|starting|start|point|from|to|where',
  'destination|airport|station|oder|ort|stadt|plz|postleitzahl|standort|ziel|von|nach|bahnhof|flughafen',
  'ваш|или|город|индекс|откуда|куда|вокзал|станция|аэропорт',
].join('|');
const placeName = new RegExp(`^(?:(?:${placeWords})(?:[^\\p{L}]+|$))+$`, 'iu');

/** Whether a field asks for a place, such as the one of the weather. That names nobody. */
export const isPlace = (name: string, value: string): boolean =>
  placeName.test(name) && !value.includes('@');

/** Whether a value tells a site who comes, such as the code of a booking. */
export const isCode = (name: string, value: string): boolean =>
  isRandom(value || name) || (isCodeName(name) && value.length >= 4);

/** Whether an address tells the site who comes, such as a link for signing in. */
export function hasSecret(address: string): boolean {
  const { pathname, searchParams, hash } = new URL(address);
  const values = [...searchParams, ...new URLSearchParams(hash.slice(1))];
  return (
    isRandom(pathname) ||
    values.some(([name, value]) => !clickCounters.test(name) && isCode(name, value))
  );
}

const readPath = (address: string): string => {
  const { pathname, search } = new URL(address);
  return decodeAddress(pathname.replace(/\/$/, '') + search);
};

/**
 * Whether an address has led to a page that leads back to it. Such pages ask everybody something first,
 * for example about cookies, and one of them names the address.
 */
function isDetour([given = '', ...later]: string[]): boolean {
  const path = readPath(given);
  return later.map(readPath).some((one) => one !== path && one.includes(path));
}

/** Whether an address has led to one that lets its reader in, as a short sign-in link does. */
export const letsIn = (addresses: string[]): boolean =>
  hasSecret(addresses.at(-1) ?? '') && !isDetour(addresses);

/** Such as `XKWPLM`, by which an airline finds a booking, whatever its page calls it. */
export const isBookingCode = (value: string): boolean => /^(?=.*[A-Z])[A-Z\d]{6,8}$/.test(value);

/** Returns what stands for one thing or person, such as the number of an article or of a booking. */
function listNumbers(address: string): string[] {
  const { pathname, searchParams, hash } = new URL(address);
  const values = [...searchParams].filter(([name]) => !clickCounters.test(name));
  const text = [pathname, ...values.map(([, value]) => value), hash].map(decodeAddress).join(' ');
  const words = text.match(/[a-z\d]{4,}/gi) ?? [];
  return words.filter(
    (word) => isBookingCode(word) || (/\d/.test(word) && !/^(?:19|20)\d\d$/.test(word)),
  );
}

/**
 * Whether an address that somebody has given may lead to a page for one reader, such as a booking. A
 * page for everybody tells search engines its address, with the same number.
 */
export function isForOneReader(addresses: string[], publicAddress: string): boolean {
  const numbers = listNumbers(addresses.at(-1) ?? '');
  const isPublic = numbers.length === 0 || numbers.some((one) => publicAddress.includes(one));
  return !isPublic && !isDetour(addresses);
}
