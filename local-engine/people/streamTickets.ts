import { newToken } from '../base/ids';
import type { Engine } from '../context';
import { type Caller, isSignedIn } from './sessions';

const LIFETIME = 30_000;
const issuedTickets = new Map<string, { caller: Caller; expiresAt: number }>();

/**
 * Issues a ticket that opens one stream or socket. Browsers cannot send headers with those, and a
 * session token in the URL would end up in logs.
 */
export function issueStreamTicket(engine: Engine, caller: Caller): string {
  const now = engine.clock.now();
  for (const [old, { expiresAt }] of issuedTickets) if (expiresAt < now) issuedTickets.delete(old);
  const ticket = newToken();
  issuedTickets.set(ticket, { caller, expiresAt: now + LIFETIME });
  return ticket;
}

export function consumeStreamTicket(engine: Engine, ticket: string): Caller | null {
  const found = issuedTickets.get(ticket);
  issuedTickets.delete(ticket);
  const isGood = found && found.expiresAt >= engine.clock.now() && isSignedIn(engine, found.caller);
  return isGood ? found.caller : null;
}
