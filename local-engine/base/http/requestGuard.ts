import type { Context } from 'hono';
import { ApiError } from './apiError';

export type Site = 'app' | 'sandbox';

/**
 * Most browsers resolve every name below `localhost` to this computer, and store separate cookies
 * for each name. For the others, the client uses `localhost` or `127.0.0.1` instead.
 */
export const SANDBOX_HOST = 'sandbox.localhost';

const hostName = (host: string): string => host.toLowerCase().replace(/:\d+$/, '');

/** Whether a host, with or without a port, is the computer of whoever opens it. */
export const isThisComputer = (host: string | undefined): boolean =>
  ['127.0.0.1', 'localhost'].includes(hostName(host ?? ''));

/**
 * Whether a path belongs to live apps, their libraries or published pages. The engine serves
 * these without an origin under every host name, and any page may request them.
 */
export const isSandboxPath = (path: string): boolean =>
  /^\/(canvas\.v[23]\.html$|v1\/|s\/)/.test(path);

/**
 * Returns the site that a host name belongs to. An unknown name is a foreign page whose name
 * server points to this computer (DNS rebinding), and gets null. An entry of `furtherHosts` may
 * include a port.
 */
export function findSite(host: string | undefined, furtherHosts: string[]): Site | null {
  const name = hostName(host ?? '');
  if (name === SANDBOX_HOST) return 'sandbox';
  const isKnown = [name, host?.toLowerCase()].some((one) => one && furtherHosts.includes(one));
  return isThisComputer(name) || isKnown ? 'app' : null;
}

interface RequestOrigin {
  method: string;
  host: string | undefined;
  origin: string | undefined;
  fetchSite: string | undefined;
  fetchMode: string | undefined;
}

/**
 * Whether another page in the same browser sends the request. Programs send none of the three
 * headers and pass. Links on other pages may still open a page.
 */
export function isCrossOriginRequest({
  method,
  host,
  origin,
  fetchSite,
  fetchMode,
}: RequestOrigin): boolean {
  const isReading = method === 'GET' || method === 'HEAD';
  if (origin !== undefined) {
    // Live apps have no origin and send "null". At addresses without HTTPS this is the only
    // header that identifies them.
    const isOwn = origin.replace(/^https?:\/\//, '').toLowerCase() === host?.toLowerCase();
    if (!isOwn || !isReading) return !isOwn;
  }
  if (fetchSite === undefined || fetchSite === 'same-origin' || fetchSite === 'none') return false;
  return !(isReading && fetchMode === 'navigate');
}

/**
 * Whether the page of a phone app sends the request directly. It only does so for streams and
 * sockets, with its own origin and a ticket. All its other requests go through the native part of
 * the app.
 */
export function isPhoneAppPage(c: Context, pages: string[] = []): boolean {
  const hasTicket = c.req.method === 'GET' && c.req.query('ticket') !== undefined;
  const origin = c.req.header('origin') ?? 'null';
  return hasTicket && origin !== 'null' && pages.includes(origin);
}

/** The engine's address as the requesting page knows it. */
export const pageOrigin = (c: Context): string =>
  c.req.header('origin') ??
  `${c.req.header('x-forwarded-proto') === 'https' ? 'https' : 'http'}://${c.req.header('host')}`;

/** Rejects requests without a header that a form on another page cannot send. */
export function requireCsrfHeader(c: Context): void {
  if (c.req.header('x-tolva-csrf') === '1') return;
  throw new ApiError(403, 'csrf_missing', 'This request must come from the app.');
}

/**
 * Rejects what a link, a frame or a picture opens, because other pages may contain those too.
 * Without HTTPS, browsers do not tell how a request came about. But only scripts can add headers,
 * and the client always adds some. Programs need none.
 */
export function requireOwnScript(c: Context): void {
  const isBrowser = c.req.header('user-agent')?.startsWith('Mozilla/');
  const hasOwnHeader = Object.keys(c.req.header()).some((name) => /^(origin$|x-tolva-)/.test(name));
  if (!isBrowser || hasOwnHeader) return;
  throw new ApiError(403, 'not_a_page', 'This page cannot be opened.');
}
