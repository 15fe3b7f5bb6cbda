import { newToken } from '../base/ids';
import type { Engine } from '../context';
import { type Caller, isSignedIn } from './sessions';

const LIFETIME = 30_000;
const given = new Map<string, { caller: Caller; expiresAt: number }>();

/** Opens one stream or socket: those of a browser can carry no header, and an address that holds the
 * session itself would end up in logs. */
export function giveStreamTicket(engine: Engine, caller: Caller): string {
  const now = engine.clock.now();
  for (const [old, { expiresAt }] of given) if (expiresAt < now) given.delete(old);
  const ticket = newToken();
  given.set(ticket, { caller, expiresAt: now + LIFETIME });
  return ticket;
}

export function takeStreamTicket(engine: Engine, ticket: string): Caller | null {
  const found = given.get(ticket);
  given.delete(ticket);
  const isGood = found && found.expiresAt >= engine.clock.now() && isSignedIn(engine, found.caller);
  return isGood ? found.caller : null;
}
