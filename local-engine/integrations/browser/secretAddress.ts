/** What counts clicks tells where somebody comes from, and not who it is. */
const clickCounters =
  /^(?:utm_|mtm_|pk_|mc_|gad_|_g[al]$|ved$|usg$|gclsrc|srsltid|igsh|ref|aff|tag$|campaign)|cl(?:i?c?k)?_?(?:id|ref)$/i;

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

/** Whether a value tells a site who comes, such as the code of a booking. */
export const isCode = (name: string, value: string): boolean =>
  isRandom(value || name) || (isCodeName(name) && value.length >= 4);

/** Whether an address has a value that tells the site who comes, as after signing in elsewhere. */
export function hasCode(address: string): boolean {
  const { searchParams, hash } = new URL(address);
  return [...searchParams, ...new URLSearchParams(hash.slice(1))].some(
    ([name, value]) => !clickCounters.test(name) && isCode(name, value),
  );
}

/** Whether an address alone lets somebody in, such as a link for signing in. */
export const hasSecret = (address: string): boolean =>
  hasCode(address) || isRandom(new URL(address).pathname);
