import { readAddress } from './findAddresses';

/** In characters. Servers refuse longer addresses. */
const MAX_LENGTH = 4000;

/**
 * What no address contains, so that it ends there. Some languages write no blanks, but have a
 * punctuation of their own.
 */
const words = new RegExp(
  `[^\\s"<>\`|\\\\\\u3000-\\u303F\\uFF00-\\uFF0F\\uFF1A-\\uFF1F]{1,${MAX_LENGTH}}`,
  'g',
);

/** A single word is not worth more attempts. */
const MAX_STARTS = 3;
const MAX_MARKS = 5;

/** An address may end before the punctuation behind it, as in "(see example.com/tea)." */
function listEnds(text: string): string[] {
  const ends = [text];
  while (ends.length <= MAX_MARKS && /[^\p{L}\p{N}]$/u.test(ends.at(-1) ?? ''))
    ends.push((ends.at(-1) ?? '').slice(0, -1));
  return ends;
}

/** Without a scheme, an address begins with a domain or the numbers of a server. */
const startsWithHost = (text: string): boolean => text.split(/[/?#]/, 1)[0]?.includes('.') === true;

function listCandidates(word: string): Set<string> {
  const starts = [...word.matchAll(/https?:/gi)].slice(0, MAX_STARTS).map(({ index }) => index);
  const plain = word.replace(/^[^\p{L}\p{N}]+/u, '');
  const plainTexts = startsWithHost(plain) ? [plain] : [];
  const texts = starts.length > 0 ? starts.map((start) => word.slice(start)) : plainTexts;
  // Tables and lists separate addresses by such signs, which addresses may also contain.
  return new Set(texts.flatMap((text) => [text, text.split(/[,;]/, 1)[0] ?? '']).flatMap(listEnds));
}

const toKey = (href: string): string =>
  href.replace(/^https?:\/\/(?:www\.)?|\/$/g, '').replaceAll('%20', '+');

/** Returns an address as it is compared: whole, apart from what people leave out when they type. */
export const getAddressKey = (address: string): string => toKey(new URL(address).href);

/**
 * Returns the addresses in a text, as `getAddressKey()` writes them, also without what stands behind
 * "?" or "#": it often only counts clicks.
 */
export function findAddressKeys(text: string): Set<string> {
  const keys = new Set<string>();
  // So JSON and HTML write them.
  for (const [word] of text.replaceAll('\\/', '/').replaceAll('&amp;', '&').matchAll(words)) {
    if (!/[/?#]/.test(word)) continue;
    for (const candidate of listCandidates(word)) {
      const href = readAddress(candidate)?.href;
      if (!href) continue;
      const withoutEnds = [/#.*/, /[?#].*/].map((end) => href.replace(end, ''));
      for (const one of [href, ...withoutEnds]) keys.add(toKey(one));
    }
  }
  return keys;
}
