import { hashText } from '../../../engine/hashText';

const withoutWww = (host: string) => host.replace(/^www\./i, '');

/** The host of an address without "www.", or the empty text when it cannot be read. */
export const linkHost = (address: string): string =>
  URL.canParse(address) ? withoutWww(new URL(address).hostname).toLowerCase() : '';

export interface Monogram {
  letter: string;
  hue: number;
}

/** A letter and a colour by which a site is recognised without asking it for its icon. */
export function hostMonogram(host: string): Monogram {
  const name = withoutWww(host);
  const letter = /[\p{L}\p{N}]/u.exec(name)?.[0].toUpperCase() ?? '•';
  return { letter, hue: hashText(name) % 360 };
}

/** Path and query as people read them; empty for a site's first page. */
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
