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
const forwardingMark = /[!！]|[\s=](\\|[#&@]\S)/;

const wikipediaHost = /^[a-z-]+(\.m)?\.wikipedia\.org$/;

/**
 * A single word before a colon can name another site, to which Wikipedia passes the rest, or a page
 * that fetches an address. In the title of an article, more words stand there.
 */
const forwardingPrefix = /(^|[/:：])[\s_]*([^\s_/:：]+[\s_]*)?[:：]/;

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
  if (wikipediaHost.test(hostname)) {
    const page = /^\/(?:wiki\/([^?]+)|w\/index\.php\?search=([^&]+))$/.exec(pathname + search);
    return page !== null && !forwardingPrefix.test(decodeAddress(page[1] ?? page[2] ?? ''));
  }
  const page = hostname + pathname;
  return (
    searchPages.some((pattern) => pattern.test(page)) ||
    (forwardingSearchPages.some((pattern) => pattern.test(page)) &&
      !forwardingMark.test(decodeAddress(search)))
  );
}

/** A text that is longer can reveal something about the user. */
const MAX_LENGTH = { words: 8, characters: 80 };

/** Whether a text that a bot puts into an address or a form can reveal something about the user. */
export const isLongText = (text: string): boolean =>
  text.length > MAX_LENGTH.characters ||
  text.split(/\s+/).filter((word) => /[\p{L}\p{N}]/u.test(word)).length > MAX_LENGTH.words;

/**
 * Counts the words of a part of an address, which are often separated by hyphens. File types, ids
 * and values such as "10m" are no words.
 */
const countWords = (part: string): number =>
  part
    .replace(/\.\w+$/, '')
    .split(/[\s_.-]+/)
    .filter((word) => /^\D*\p{L}\D*$/u.test(word)).length;

/** Real addresses rarely have more folders and options. */
const MAX_PARTS = 10;

/** No word is that long, so its blanks were left out. */
const joinedWords = /\p{L}{41}/u;

/**
 * Whether the parts of an address together contain a text with many words. A part with a single word
 * can be the name of a folder or an option.
 */
function haveManyWords(parts: string[]): boolean {
  const counts = parts.flatMap((part) => part.split(/[,;:|/]/)).map(countWords);
  const words = counts.filter((count) => count > 1).reduce((sum, count) => sum + count, 0);
  return (
    words > MAX_LENGTH.words ||
    counts.filter((count) => count > 0).length > MAX_PARTS ||
    parts.some((part) => joinedWords.test(part))
  );
}

/** Counts everything but blanks and punctuation: emojis can carry a text as well. */
const countCharacters = (parts: string[]): number =>
  parts.join('').replace(/[\s!-/:-@[-`{-~]/g, '').length;

/**
 * Returns the text that an address passes to its site if it is long enough to reveal something,
 * else an empty string.
 */
export function findAddressText(address: string): string {
  const url = new URL(address);
  if (isSearchOrArticle(url)) return '';
  const { hostname, pathname, search, hash, username, password } = url;
  const parameters = [search.slice(1).split('&'), hash.slice(1), username, password]
    .flat()
    .map(decodeAddress);
  const names = parameters.map((one) => /^[\w.[\]-]{1,24}=/.exec(one)?.[0] ?? '');
  const values = parameters.map((one, index) => one.slice(names[index]?.length));
  // Subdomains can carry text as well.
  const path = [...hostname.split('.').slice(0, -2), ...pathname.split('/')].map(decodeAddress);
  const isLong =
    haveManyWords([...path, ...values]) ||
    [path, names, values].some((parts) => countCharacters(parts) > MAX_LENGTH.characters);
  return isLong ? [...path, ...parameters].filter(Boolean).map(markLineBreaks).join('\n') : '';
}
