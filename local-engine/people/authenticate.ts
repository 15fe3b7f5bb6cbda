import type { Context } from 'hono';
import { ApiError } from '../base/http/apiError';
import type { ApiEnv, Engine } from '../context';
import { findOwnerBrowser } from './ownerBrowsers';
import {
  ALL_SCOPES,
  type Caller,
  findCaller,
  LOOPBACK_ACCOUNT,
  readSessionCookie,
} from './sessions';
import { consumeStreamTicket } from './streamTickets';

/**
 * Returns the session token of a request: the bearer token of an app, or the cookie of a browser.
 */
export function readSessionToken(engine: Engine, c: Context<ApiEnv>): string | null {
  const [, bearer] = /^Bearer +(\S*)$/i.exec(c.req.header('authorization') ?? '') ?? [];
  return bearer ?? readSessionCookie(engine, c);
}

/**
 * Returns who sends the request, or null. The owner's browser on this computer needs no session;
 * but a request with an ended one never counts as the owner's, so that it cannot turn into that
 * account.
 */
export function authenticate(engine: Engine, c: Context<ApiEnv>): Caller | null {
  const ticket = c.req.method === 'GET' ? c.req.query('ticket') : undefined;
  if (ticket !== undefined) return consumeStreamTicket(engine, ticket);
  const token = readSessionToken(engine, c);
  if (token !== null) return findCaller(engine, token);
  const ownerBrowser = findOwnerBrowser(engine, c);
  return ownerBrowser === null
    ? null
    : { accountId: LOOPBACK_ACCOUNT, sessionId: null, ownerBrowser, scopes: ALL_SCOPES };
}

export function requireCaller(engine: Engine, c: Context<ApiEnv>): Caller {
  const caller = authenticate(engine, c);
  if (caller) return caller;
  throw new ApiError(401, 'signed_out', 'Sign in to continue.');
}
