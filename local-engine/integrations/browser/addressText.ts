import { isIP } from 'node:net';
import { decodeUrlPart } from '../../../src/engine/decodeUrlPart';
import { getSite } from './site';

/**
 * Result pages of well-known search engines. Other pages of the same companies are left out, because
 * they accept forms or redirect to any site.
 */
const resultPages = [
  /^(www\.)?google\.(com|[a-z]{2}|com?\.[a-z]{2})\/(search|maps|travel|finance)(\/|$)/,
  /^(www\.)?bing\.com\/((images|videos|news)\/)?(search|maps)$/,
  /^(www\.)?(ya\.ru|yandex\.(ru|com|by|kz))\/((images|video|maps)\/?)?(search\/?)?$/,
  /^(www\.)?(startpage\.com\/[a-z/]*search|baidu\.com\/s)$/,
];

/** These pass a query with a mark such as "!w" or "w:" on to the site that it names. */
const forwardingPages = [
  /^((www|html|lite)\.)?duckduckgo\.com\/((html|lite)\/?)?$/,
  /^(search\.(yahoo|brave)\.com|(www\.)?(ecosia\.org|kagi\.com))\/[a-z/]*search$/,
  /^(www\.)?qwant\.com\/$/,
  /^[a-z-]+(\.m)?\.wikipedia\.org\/(wiki\/[^/]+|w\/index\.php)$/,
];
const forwardingMark = /[!！:：]|[\s=](\\|[#&@]\S)/;
/** Search engines open an address in a query, for example to search by a picture. */
const namedAddress = /:\/\//;

/** Decodes bytes that are no valid text too, so that a single one does not hide the others. */
const decodeBytes = (bytes: string): string => {
  const text = decodeUrlPart(bytes);
  return text === bytes ? Buffer.from(bytes.replaceAll('%', ''), 'hex').toString('latin1') : text;
};

const decodeOnce = (part: string): string =>
  part.replaceAll('+', ' ').replace(/(?:%[\da-f]{2})+/gi, decodeBytes);

/** An address that is encoded more often is long enough to be noticed. */
const MAX_ENCODINGS = 4;

/** Decodes a part of an address, also if it was encoded several times. */
export function decodeAddress(part: string): string {
  let text = decodeOnce(part);
  for (let count = 1; count < MAX_ENCODINGS && text.includes('%'); count += 1)
    text = decodeOnce(text);
  return text;
}

/** Returns an address and the one to which it leads on, as those do that count who follows a link. */
export function listWay(address: string): string[] {
  const [next = ''] = /(?!^)https?:\/\/\S+/i.exec(decodeAddress(address)) ?? [];
  return [address, next].filter((one) => URL.canParse(one));
}

/** Whether an address is a page on which a known search engine answers any question. */
export function isSearchEngine(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { hostname, pathname, search } = new URL(address);
  const page = hostname + pathname;
  const query = decodeAddress(pathname + search);
  return (
    (resultPages.some((pattern) => pattern.test(page)) && !namedAddress.test(query)) ||
    (forwardingPages.some((pattern) => pattern.test(page)) && !forwardingMark.test(query))
  );
}

/**
 * Returns what an address tells its site, besides which site it is. The way in which something is
 * encoded several times can tell more than the text itself, so it stays.
 */
export function readAddressText(address: string): string {
  const { username, password, hostname, port, pathname, search, hash } = new URL(address);
  const site = getSite(address);
  // Whoever rents a server has numbers enough to tell it much by them.
  const isNumber = isIP(site) !== 0;
  const subdomain = isNumber ? site : hostname.slice(0, -site.length).replace(/^www\.$/, '');
  const parts = [username, password, subdomain, port, pathname.slice(1), search, hash];
  return decodeOnce(parts.join(''));
}
