import { decodePart } from '../../../src/engine/decodePart';

/** What people look up there, search engines know anyway. Only the places that search are meant: others
 * of the same makers take forms or lead on to any site. */
const searches = [
  /^(www\.)?google\.(com|[a-z]{2}|com?\.[a-z]{2})\/(search|maps|travel|finance)(\/|$)/,
  /^(www\.)?bing\.com\/((images|videos|news)\/)?(search|maps)$/,
  /^((www|html|lite)\.)?duckduckgo\.com\/((html|lite)\/?)?$/,
  /^(www\.)?(ya\.ru|yandex\.(ru|com|by|kz))\/((images|video|maps)\/?)?(search\/?)?$/,
  /^(search\.(yahoo|brave)\.com|(www\.)?(ecosia\.org|kagi\.com|startpage\.com))\/[a-z/]*search$/,
  /^(www\.)?(qwant\.com\/|baidu\.com\/s)$/,
  /^[a-z-]+(\.m)?\.wikipedia\.org\//,
];

const MOST = { words: 3, letters: 80, pathWords: 9, pathLetters: 100 };

const decode = (text: string): string => decodePart(text.replaceAll('+', ' '));

const lettersIn = (texts: string[]): number => texts.join('').replace(/[^\p{L}\p{N}]/gu, '').length;
const countWords = (text: string, between: RegExp): number =>
  text.split(between).filter((word) => /\p{L}/u.test(word)).length;

/** What an address tells the site beyond the name of a page, where that is much; else nothing. Looking
 * something up in a few words is usual. */
export function carriedText(address: string): string {
  const { hostname, pathname, search, hash } = new URL(address);
  if (searches.some((place) => place.test(hostname + pathname))) return '';
  const asked = [search.slice(1).split('&'), hash.slice(1)].flat().map(decode);
  const values = asked.map((one) => one.replace(/^[\w.[\]-]{1,24}=/, ''));
  // Names of computers may hold words as well.
  const path = [...hostname.split('.').slice(0, -2), ...pathname.split('/')].map(decode);
  const isMuch =
    [...values, ...path].some((text) => countWords(text, /\s+/) > MOST.words) ||
    path.some((text) => countWords(text, /[\s_.-]+/) > MOST.pathWords) ||
    lettersIn(values) > MOST.letters ||
    lettersIn(path) > MOST.pathLetters;
  return isMuch ? [...path, ...asked].filter(Boolean).join('\n') : '';
}
