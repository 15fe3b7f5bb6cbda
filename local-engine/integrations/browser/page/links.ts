import { findLabels } from './controls';
import { listAll } from './dom';

/** With a method, a link sends a form. */
const methods = '[data-method], [data-turbo-method]';

/** Whether a script asks before it lets a link be followed, as only those need that change something. */
const asksFirst = ({ attributes }: Element): boolean =>
  [...attributes].some(({ name, value }) => /confirm/i.test(name === 'onclick' ? value : name));

/** Whether a link does more than lead to its address. */
const isScripted = (link: Element): boolean => link.matches(methods) || asksFirst(link);

/** Returns the address of a link that needs no script, else an empty text. */
export function readLink(pressed: Element): string {
  const { href = '' } = pressed as HTMLAnchorElement;
  const isLink =
    pressed.matches('a[href]:not([href^="#"])') &&
    !isScripted(pressed) &&
    /^https?:/.test(href) &&
    href.replace(/#.*/, '') !== location.href.replace(/#.*/, '');
  return isLink ? href : '';
}

/** A link that leads nowhere is a button. */
export function readAddress(pressed: Element): string {
  const { href = '' } = pressed as HTMLAnchorElement;
  const isLink = pressed.matches('a[href]') && /^https?:.*[^#]$/.test(href);
  return isLink ? href.replace(`${location.origin}/`, '/') : '';
}

/** What a page says of an address. */
export interface PageLink {
  address: string;
  labels: string[];
  isScripted: boolean;
  /** Whether the page belongs to the same site as the address. */
  isOwn: boolean;
}

export const listLinks = (): PageLink[] =>
  (listAll('a[href]') as HTMLAnchorElement[])
    .filter(({ href }) => /^https?:/.test(href))
    .map((one) => ({
      address: one.href,
      labels: findLabels(one),
      isScripted: isScripted(one),
      isOwn: one.origin === location.origin,
    }));

/** Returns a selector for the first link to an address, or null if there is none. */
export function findLink(address: string): string | null {
  const link = listAll('a[href]').find((one) => (one as HTMLAnchorElement).href === address);
  return link ? `a[href="${CSS.escape(link.getAttribute('href') ?? '')}"]` : null;
}
