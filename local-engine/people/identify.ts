import type { Context } from 'hono';
import { isLoopbackName } from '../base/http/guard';
import { Refusal } from '../base/http/refusal';
import { isFromHere } from '../base/http/sender';
import type { ApiEnv, Engine } from '../context';
import {
  ALL_SCOPES,
  type Caller,
  findCaller,
  LOOPBACK_ACCOUNT,
  readSessionCookie,
} from './sessions';
import { takeStreamTicket } from './streamTickets';

/** What a call shows of its session: the token of an app, or the cookie of a browser. */
export function readToken(engine: Engine, c: Context<ApiEnv>): string | null {
  const [, bearer] = /^Bearer +(\S*)$/i.exec(c.req.header('authorization') ?? '') ?? [];
  return bearer ?? readSessionCookie(engine, c.req.header('cookie'));
}

/** Who asks: the owner of a valid session, else nobody. Only without any token is it the owner of
 * this computer, so that an ended session never turns into that account. */
export function identify(engine: Engine, c: Context<ApiEnv>): Caller | null {
  const ticket = c.req.method === 'GET' ? c.req.query('ticket') : undefined;
  if (ticket !== undefined) return takeStreamTicket(engine, ticket);
  const token = readToken(engine, c);
  if (token !== null) return findCaller(engine, token);
  const isOwner =
    !engine.settings.needsSignIn && isLoopbackName(c.req.header('host')) && isFromHere(c);
  return isOwner ? { accountId: LOOPBACK_ACCOUNT, sessionId: null, scopes: ALL_SCOPES } : null;
}

export function needCaller(engine: Engine, c: Context<ApiEnv>): Caller {
  const caller = identify(engine, c);
  if (caller) return caller;
  throw new Refusal(401, 'signed_out', 'Sign in to go on.');
}
