import type { Context } from 'hono';
import { Refusal } from './refusal';

export type Site = 'app' | 'sandbox';

/** Browsers lead every name below localhost to this machine, and give it cookies of its own. */
export const SANDBOX_HOST = 'sandbox.localhost';

const hostName = (host: string): string => host.toLowerCase().replace(/:\d+$/, '');

export const isLoopbackName = (host: string | undefined): boolean =>
  ['127.0.0.1', 'localhost'].includes(hostName(host ?? ''));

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
  if (!isReading && origin !== undefined) {
    return origin.replace(/^https?:\/\//, '').toLowerCase() !== host?.toLowerCase();
  }
  if (fetchSite === undefined || fetchSite === 'same-origin' || fetchSite === 'none') return false;
  return !(isReading && fetchMode === 'navigate');
}

/** The page of a phone app asks through the phone itself, but opens streams and sockets as any page
 * does: from its own origin, with a ticket. */
export function isPhonePage(c: Context, pages: string[] = []): boolean {
  const hasTicket = c.req.method === 'GET' && c.req.query('ticket') !== undefined;
  return hasTicket && pages.includes(c.req.header('origin') ?? '');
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
