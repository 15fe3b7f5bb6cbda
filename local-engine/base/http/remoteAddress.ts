import type { Context } from 'hono';
import type { ApiEnv } from '../../context';
import { remoteNetworkOf } from './remoteListener';
import { isThisComputer } from './requestGuard';

type ApiContext = Context<ApiEnv>;

const isLoopback = (address: string): boolean => /^(::ffff:)?127\.|^::1$/.test(address);

const socketAddressOf = (c: ApiContext): string => c.env.incoming.socket.remoteAddress ?? '';

/**
 * Whether a request uses an address that works on this computer only. The addresses for other
 * devices do not count, nor do names that a proxy may serve.
 */
export const usesOwnAddress = (c: ApiContext): boolean =>
  isThisComputer(c.req.header('host')) && remoteNetworkOf(c.env.incoming.socket) === null;

/**
 * Returns the IP address of the requesting device. A proxy on this computer adds it at the end of
 * `X-Forwarded-For`; the sender can forge everything before it. No proxy passes on requests for
 * this computer's own address, so the header is made up there.
 */
export function remoteAddressOf(c: ApiContext): string {
  const address = socketAddressOf(c);
  const forwarded = c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim();
  return forwarded && isLoopback(address) && !usesOwnAddress(c) ? forwarded : address;
}

export const userAgentOf = (c: ApiContext): string =>
  (c.req.header('user-agent') ?? '').slice(0, 300);
