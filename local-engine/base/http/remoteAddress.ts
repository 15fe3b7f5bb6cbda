import type { Context } from 'hono';
import type { ApiEnv } from '../../context';

type ApiContext = Context<ApiEnv>;

const isLoopback = (address: string): boolean => /^(::ffff:)?127\.|^::1$/.test(address);

const socketAddressOf = (c: ApiContext): string => c.env.incoming.socket.remoteAddress ?? '';

/**
 * Returns the IP address of the requesting device. A proxy on this computer adds it at the end of
 * `X-Forwarded-For`; the sender can forge everything before it.
 */
export function remoteAddressOf(c: ApiContext): string {
  const address = socketAddressOf(c);
  const forwarded = c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim();
  return forwarded && isLoopback(address) ? forwarded : address;
}

export const userAgentOf = (c: ApiContext): string =>
  (c.req.header('user-agent') ?? '').slice(0, 300);
