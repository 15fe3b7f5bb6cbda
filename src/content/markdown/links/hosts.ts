import { hashText } from '../../../engine/hashText';

const removeWww = (host: string) => host.replace(/^www\./i, '');

/** Returns the host of a URL without "www.", or an empty text for an invalid URL. */
export const linkHost = (address: string): string =>
  URL.canParse(address) ? removeWww(new URL(address).hostname).toLowerCase() : '';

export interface Monogram {
  letter: string;
  hue: number;
}

/**
 * Returns a letter and a colour for a website. They replace its icon, because loading that would
 * contact the site.
 */
export function hostMonogram(host: string): Monogram {
  const name = removeWww(host);
  const letter = /[\p{L}\p{N}]/u.exec(name)?.[0].toUpperCase() ?? '•';
  return { letter, hue: hashText(name) % 360 };
}

/** Returns the decoded path and query of a URL, or an empty text for a site's home page. */
export function urlDisplayPath(address: string): string {
  if (!URL.canParse(address)) return '';
  const { pathname, search } = new URL(address);
  const path = (pathname === '/' ? '' : pathname) + search;
  try {
    return decodeURI(path);
  } catch {
    return path;
  }
}
