import { decodeUrlPart } from '../../../src/engine/decodeUrlPart';
import { markLineBreaks } from '../../base/texts/translatableText';

/**
 * Search pages of well-known search engines, where queries are normal. Other pages of the same
 * companies are left out, because they accept forms or redirect to any site.
 */
const searchPages = [
  /^(www\.)?google\.(com|[a-z]{2}|com?\.[a-z]{2})\/(search|maps|travel|finance)(\/|$)/,
  /^(www\.)?bing\.com\/((images|videos|news)\/)?(search|maps)$/,
  /^((www|html|lite)\.)?duckduckgo\.com\/((html|lite)\/?)?$/,
  /^(www\.)?(ya\.ru|yandex\.(ru|com|by|kz))\/((images|video|maps)\/?)?(search\/?)?$/,
  /^(search\.(yahoo|brave)\.com|(www\.)?(ecosia\.org|kagi\.com|startpage\.com))\/[a-z/]*search$/,
  /^(www\.)?(qwant\.com\/|baidu\.com\/s)$/,
  /^[a-z-]+(\.m)?\.wikipedia\.org\//,
];

const LIMITS = { words: 3, letters: 80, pathWords: 9, pathLetters: 100 };

const decode = (text: string): string => decodeUrlPart(text.replaceAll('+', ' '));

const countLetters = (texts: string[]): number =>
  texts.join('').replace(/[^\p{L}\p{N}]/gu, '').length;
const countWords = (text: string, separator: RegExp): number =>
  text.split(separator).filter((word) => /\p{L}/u.test(word)).length;

/**
 * Returns the text that an address passes to its site if it is long enough to reveal something,
 * else an empty string. Short search queries are allowed.
 */
export function findAddressText(address: string): string {
  const { hostname, pathname, search, hash } = new URL(address);
  if (searchPages.some((page) => page.test(hostname + pathname))) return '';
  const parameters = [search.slice(1).split('&'), hash.slice(1)].flat().map(decode);
  const values = parameters.map((one) => one.replace(/^[\w.[\]-]{1,24}=/, ''));
  // Subdomains can carry text as well.
  const path = [...hostname.split('.').slice(0, -2), ...pathname.split('/')].map(decode);
  const isLong =
    [...values, ...path].some((text) => countWords(text, /\s+/) > LIMITS.words) ||
    path.some((text) => countWords(text, /[\s_.-]+/) > LIMITS.pathWords) ||
    countLetters(values) > LIMITS.letters ||
    countLetters(path) > LIMITS.pathLetters;
  return isLong ? [...path, ...parameters].filter(Boolean).map(markLineBreaks).join('\n') : '';
}
