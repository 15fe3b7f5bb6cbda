import { decodeUrlPart } from '../../../src/engine/decodeUrlPart';
import { markLineBreaks } from '../../base/texts/translatableText';

/**
 * Search pages of well-known search engines, where queries are normal. Other pages of the same
 * companies are left out, because they accept forms or redirect to any site.
 */
const searchPages = [
  /^(www\.)?google\.(com|[a-z]{2}|com?\.[a-z]{2})\/(search|maps|travel|finance)(\/|$)/,
  /^(www\.)?bing\.com\/((images|videos|news)\/)?(search|maps)$/,
  /^(www\.)?(ya\.ru|yandex\.(ru|com|by|kz))\/((images|video|maps)\/?)?(search\/?)?$/,
  /^(www\.)?(startpage\.com\/[a-z/]*search|baidu\.com\/s)$/,
];

/** These engines pass a query with a mark such as "!w" on to the site that it names. */
const forwardingSearchPages = [
  /^((www|html|lite)\.)?duckduckgo\.com\/((html|lite)\/?)?$/,
  /^(search\.(yahoo|brave)\.com|(www\.)?(ecosia\.org|kagi\.com))\/[a-z/]*search$/,
  /^(www\.)?qwant\.com\/$/,
];
const forwardingMark = /[!！]|[\s=][#&@\\]/;

/** Articles and searches. A title with a colon may lead to another site or fetch an address. */
const wikipediaPage =
  /^[a-z-]+(\.m)?\.wikipedia\.org\/(wiki\/[^:：?]+|w\/index\.php\?search=[^:：&]+)$/;

const LIMITS = { words: 3, letters: 80, pathWords: 9, pathLetters: 100 };

/** Decodes bytes that are no valid text too, so that a single one does not hide the others. */
const decodeBytes = (bytes: string): string => {
  const text = decodeUrlPart(bytes);
  return text === bytes ? Buffer.from(bytes.replaceAll('%', ''), 'hex').toString('latin1') : text;
};

/** An address that is encoded more often is long enough to be noticed. */
const MAX_ENCODINGS = 4;

/** Decodes a part of an address, also if it was encoded several times. */
export function decodeAddress(part: string): string {
  let text = part.replaceAll('+', ' ');
  for (let count = 0; count < MAX_ENCODINGS && text.includes('%'); count += 1)
    text = text.replace(/(?:%[\da-f]{2})+/gi, decodeBytes).replaceAll('+', ' ');
  return text;
}

function isSearchOrArticle({ hostname, pathname, search }: URL): boolean {
  const page = hostname + pathname;
  const query = decodeAddress(search);
  return (
    searchPages.some((pattern) => pattern.test(page)) ||
    (forwardingSearchPages.some((pattern) => pattern.test(page)) && !forwardingMark.test(query)) ||
    wikipediaPage.test(decodeAddress(page) + query)
  );
}

const countLetters = (texts: string[]): number =>
  texts.join('').replace(/[^\p{L}\p{N}]/gu, '').length;
const countWords = (text: string, separator: RegExp): number =>
  text.split(separator).filter((word) => /\p{L}/u.test(word)).length;

/**
 * Returns the text that an address passes to its site if it is long enough to reveal something,
 * else an empty string. Short search queries are allowed.
 */
export function findAddressText(address: string): string {
  const url = new URL(address);
  if (isSearchOrArticle(url)) return '';
  const { hostname, pathname, search, hash, username, password } = url;
  const parameters = [search.slice(1).split('&'), hash.slice(1), username, password]
    .flat()
    .map(decodeAddress);
  const values = parameters.map((one) => one.replace(/^[\w.[\]-]{1,24}=/, ''));
  // Subdomains can carry text as well.
  const path = [...hostname.split('.').slice(0, -2), ...pathname.split('/')].map(decodeAddress);
  const isLong =
    [...values, ...path].some((text) => countWords(text, /\s+/) > LIMITS.words) ||
    path.some((text) => countWords(text, /[\s_.-]+/) > LIMITS.pathWords) ||
    countLetters(values) > LIMITS.letters ||
    countLetters(path) > LIMITS.pathLetters;
  return isLong ? [...path, ...parameters].filter(Boolean).map(markLineBreaks).join('\n') : '';
}
