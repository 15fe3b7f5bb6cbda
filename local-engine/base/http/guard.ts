import type { Context } from 'hono';
import { Refusal } from './refusal';

export type Site = 'app' | 'sandbox';

/** Browsers lead every name below localhost to this machine, and give it cookies of its own. */
export const SANDBOX_HOST = 'sandbox.localhost';

const hostName = (host: string): string => host.toLowerCase().replace(/:\d+$/, '');

export const isLoopbackName = (host: string | undefined): boolean =>
  ['127.0.0.1', 'localhost'].includes(hostName(host ?? ''));

/** Live apps, their libraries and published pages: they are sent so that no name gives them an origin,
 * and any page may ask for them. */
export const isSandboxPath = (path: string): boolean =>
  /^\/(canvas\.v[23]\.html$|v1\/|s\/)/.test(path);

/** Which site a request asks for. Any other host name is a foreign page that was led to this
 * machine by its name server, and gets nothing. A further host may name its port. */
export function siteOf(host: string | undefined, furtherHosts: string[]): Site | null {
  const name = hostName(host ?? '');
  if (name === SANDBOX_HOST) return 'sandbox';
  const isKnown = [name, host?.toLowerCase()].some((one) => one && furtherHosts.includes(one));
  return isLoopbackName(name) || isKnown ? 'app' : null;
}

interface Sender {
  method: string;
  host: string | undefined;
  origin: string | undefined;
  fetchSite: string | undefined;
  fetchMode: string | undefined;
}

/** Whether another page in the same browser sends this request. Programs send none of the three
 * headers and pass; links from other pages may still open a page. */
export function isFromForeignPage({ method, host, origin, fetchSite, fetchMode }: Sender): boolean {
  const isReading = method === 'GET' || method === 'HEAD';
  if (origin !== undefined) {
    // Live apps have no origin and say "null". At addresses without https it is all that tells of them.
    const isOwn = origin.replace(/^https?:\/\//, '').toLowerCase() === host?.toLowerCase();
    if (!isOwn || !isReading) return !isOwn;
  }
  if (fetchSite === undefined || fetchSite === 'same-origin' || fetchSite === 'none') return false;
  return !(isReading && fetchMode === 'navigate');
}

/** The page of a phone app asks through the phone itself, but opens streams and sockets as any page
 * does: from its own origin, with a ticket. */
export function isPhonePage(c: Context, pages: string[] = []): boolean {
  const hasTicket = c.req.method === 'GET' && c.req.query('ticket') !== undefined;
  const origin = c.req.header('origin') ?? 'null';
  return hasTicket && origin !== 'null' && pages.includes(origin);
}

/** The address under which the page that asks knows the engine. */
export const pageOrigin = (c: Context): string =>
  c.req.header('origin') ??
  `${c.req.header('x-forwarded-proto') === 'https' ? 'https' : 'http'}://${c.req.header('host')}`;

/** A header that no form of another page can send. */
export function needMarker(c: Context): void {
  if (c.req.header('x-tolva-csrf') === '1') return;
  throw new Refusal(403, 'csrf_missing', 'This call must come from the app.');
}
