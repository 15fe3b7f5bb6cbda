import type { Context } from 'hono';
import type { ApiEnv } from '../../context';
import { wayOf } from './door';
import { signOfProxy } from './proxy';

type Call = Context<ApiEnv>;

const isLoopback = (address: string): boolean => /^(::ffff:)?127\.|^::1$/.test(address);

const addressOf = (c: Call): string => c.env.incoming.socket.remoteAddress ?? '';

/** Whether a program of this computer asks for itself, and not for somebody else. */
export const isFromHere = (c: Call): boolean =>
  isLoopback(addressOf(c)) &&
  wayOf(c.env.incoming.socket) === null &&
  signOfProxy(c.env.incoming) === null;

/** The computer that asks. A proxy on this one names it at the end of its list: what stands before
 * was sent by the asker. */
export function senderOf(c: Call): string {
  const address = addressOf(c);
  const named = c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim();
  return named && isLoopback(address) ? named : address;
}

/** What the browser or program says that it is. */
export const agentOf = (c: Call): string => (c.req.header('user-agent') ?? '').slice(0, 300);
