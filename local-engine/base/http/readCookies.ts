import type { Context } from 'hono';

/**
 * Returns all cookies with this name. Pages of other ports on this computer can add one for a
 * longer path, which browsers send before the engine's own.
 */
export function readCookies(c: Context, name: string): string[] {
  const cookies = (c.req.header('cookie') ?? '').split(';').map((cookie) => cookie.trim());
  return cookies.flatMap((one) => (one.startsWith(`${name}=`) ? [one.slice(name.length + 1)] : []));
}
