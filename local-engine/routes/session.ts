/*
 * Signs people in and out and manages the devices of an account. Pairing codes, mailed codes and
 * second factors lead to an `OpenedSession`, which `respondWithSession` turns into a cookie for a
 * browser or a token in the body for an app. A code that the engine printed takes another path and
 * makes the browser the owner's without a session. The handlers of `session` work out the caller
 * themselves with `authenticate`. Those of `devices` read `c.var.caller`, which must therefore be
 * set before they run.
 */
import { hostname } from 'node:os';
import { type Context, Hono } from 'hono';
import { PAIRING_CODE_TTL_MS } from '../../src/engine/pairingCode';
import { ApiError } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import { remoteAddressOf, userAgentOf } from '../base/http/remoteAddress';
import { requireCsrfHeader } from '../base/http/requestGuard';
import { type ApiEnv, workspaceOf } from '../context';
import { isComputerOwner } from '../people/access';
import { authenticate, readSessionToken } from '../people/authenticate';
import {
  canConfirmDevices,
  confirmDeviceByOwner,
  listDevices,
  removeDevice,
  replaceSession,
} from '../people/confirmedDevices';
import { displayNameOf, MAX_NAME_LENGTH, saveChosenName } from '../people/displayNames';
import { listCodesToPassOn } from '../people/emailCodes';
import { sendSignInCode, signInByCode } from '../people/emailSignIn';
import {
  findKnownBrowser,
  findKnownBrowserByEmail,
  hasBrowserCookie,
  rememberBrowser,
} from '../people/knownBrowsers';
import {
  findOwnerBrowser,
  isOwnersPlace,
  noteSession,
  rememberOwnerBrowser,
  renewOwnerBrowser,
} from '../people/ownerBrowsers';
import { createPairingCode, isPrintedCode, pair, revokePairing } from '../people/pairing';
import { requireStepUp } from '../people/passkeyTokens';
import { finishSecondFactor } from '../people/secondFactor';
import {
  ALL_SCOPES,
  describeSession,
  endOtherOwnerAccess,
  endOtherSessions,
  endSession,
  findCaller,
  listSessions,
  noteOpenedHere,
  type OpenedSession,
  readSessionCookie,
  sessionCookie,
} from '../people/sessions';
import { issueStreamTicket } from '../people/streamTickets';
import { findInviteOfVisitor } from '../rooms/inviteCookie';
import { getDeviceOrigin } from './linkOrigins';

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

export function readEmail(input: Input): string {
  const email = input.text('email', { max: 254 }).trim().toLowerCase();
  if (EMAIL.test(email)) return email;
  throw new ApiError(400, 'bad_email', 'This is not an email address.', 'email');
}

/** Also removes the session cookie. */
function signOut(c: Context<ApiEnv>): void {
  const w = c.var.workspace;
  const caller = authenticate(w, c);
  // A caller can be known without having a session. Then there is nothing to end, but the cookie
  // is still cleared below, so signing out a second time does no harm.
  if (caller?.sessionId) {
    endSession(workspaceOf(w, caller.accountId), caller.sessionId, 'signedOut');
  }
  c.header('set-cookie', sessionCookie(w, null));
  noteSession(w, c, false);
}

/**
 * Cookies that were set over HTTPS are marked as secure, so that browsers never send them over
 * plain HTTP.
 */
const isSecure = (c: Context): boolean =>
  (c.req.header('origin') ?? c.req.header('referer') ?? '').startsWith('https:');

/** Replaces the session that the browser had before. */
export function saveSessionInBrowser(c: Context<ApiEnv>, { id, token }: OpenedSession): void {
  const w = c.var.workspace;
  // The request's cookie still holds the old token here, because the new one travels only with the
  // response. The old session is looked up by it and then replaced, with the id of its successor.
  const previous = findCaller(w, readSessionCookie(w, c) ?? '');
  if (previous) replaceSession(w, previous, id, c.env.outgoing);
  noteOpenedHere(c, id);
  // Browsers generally refuse a `Secure` cookie from a page on plain HTTP, and the sign-in would
  // then be lost at once. So the attribute is added only if the page itself came over HTTPS.
  c.header('set-cookie', sessionCookie(w, token) + (isSecure(c) ? '; Secure' : ''));
  rememberBrowser(w, c, id, isSecure(c));
}

/**
 * Makes a browser on this computer the owner's if the engine has printed the code. It then needs no
 * session, and an ended one would keep the owner out.
 */
function letOwnerIn(c: Context<ApiEnv>, code: string): boolean {
  const w = c.var.workspace;
  // Both conditions must hold: the request comes from the owner's place, and the engine has
  // printed this code. Nothing has been changed when this returns false, so the pairing route can
  // go on to treat the code as an ordinary one.
  if (!isOwnersPlace(w, c) || !isPrintedCode(w, code)) return false;
  const previous = findCaller(w, readSessionCookie(w, c) ?? '');
  if (previous?.sessionId)
    endSession(workspaceOf(w, previous.accountId), previous.sessionId, 'replaced', c.env.outgoing);
  c.header('set-cookie', sessionCookie(w, null));
  rememberOwnerBrowser(w, c);
  return true;
}

const isAppRequest = (c: Context): boolean => c.req.header('x-tolva-app') === '1';
const describeEnvironment = () => ({ environment: { label: hostname() } });

/** A browser keeps the session in a cookie. An app receives the token itself. */
export function describeNewSession(
  c: Context<ApiEnv>,
  opened: OpenedSession,
  isApp = isAppRequest(c),
) {
  const { token, ...session } = opened;
  if (!isApp) saveSessionInBrowser(c, opened);
  // Spreading `false` adds no key, so the answer to a browser has no `token` at all.
  return { session, ...describeEnvironment(), ...(isApp && { token }) };
}

/**
 * An omitted `isApp` arrives as undefined, so the default of `describeNewSession` applies and the
 * request header decides. The pairing route passes its own value, because there the body can also
 * mark an app.
 */
export const respondWithSession = (c: Context<ApiEnv>, opened: OpenedSession, isApp?: boolean) =>
  c.json({ ok: true, id: opened.id, ...describeNewSession(c, opened, isApp) });

/**
 * Gathers what is known about the origin of a sign-in. Requesting a code and redeeming it both use
 * this, so the two steps describe the visitor in the same way.
 */
const getSignInSource = (c: Context<ApiEnv>, email: string) => ({
  email,
  sender: remoteAddressOf(c),
  browser: findKnownBrowserByEmail(c.var.workspace, c, email),
  invitedBy: findInviteOfVisitor(c.var.workspace, c, email),
});

export const session = new Hono<ApiEnv>()
  .get('/auth/session', (c) => {
    const w = c.var.workspace;
    // The answers are tried in a fixed order. A caller with a listed session gets `session`, and
    // another known caller gets `loopback`. A token that leads to no caller gives a 401, so that
    // the page can say that the session has ended. Without any token the visitor is `anonymous`,
    // which is not an error.
    const caller = authenticate(w, c);
    // Stands before the returns and the 401 below, so the owner's browser is renewed whichever
    // answer follows.
    if (findOwnerBrowser(w, c)) renewOwnerBrowser(w, c);
    // People who invite others must know whether codes are sent by mail or written to the log.
    const codes = w.mailer.sendsMail ? {} : { codesInLog: true };
    const name = caller && displayNameOf(w, caller.accountId);
    if (caller?.sessionId) {
      const mine = listSessions(workspaceOf(w, caller.accountId));
      const row = mine.find((one) => one.id === caller.sessionId);
      if (row) {
        // Equal values mean that the token came by cookie, so the caller is a browser. If it lacks
        // the cookie of a known browser, it gets one now. An app that sends its token in another
        // way is not remembered as a browser.
        const isInBrowser = readSessionCookie(w, c) === readSessionToken(w, c);
        if (isInBrowser && !hasBrowserCookie(w, c)) rememberBrowser(w, c, row.id, isSecure(c));
        const label = row.personName ?? row.label;
        // Keys after the spread win over those of `describeSession`, so the name of the person
        // replaces the label of the session where there is one.
        const facts = { ...describeSession(row), label, name, person: caller.accountId, ...codes };
        return c.json({ kind: 'session', authenticated: true, ...facts });
      }
    }
    if (caller) return c.json({ kind: 'loopback', scopes: caller.scopes, name, ...codes });
    if (readSessionToken(w, c) !== null) {
      throw new ApiError(401, 'signed_out', 'This session has ended. Sign in to continue.');
    }
    return c.json({ kind: 'anonymous', authenticated: false });
  })
  // A session may have ended in the owner's browser. The page then offers to continue without it.
  .get('/auth/owner', (c) => {
    const w = c.var.workspace;
    const isOwnerBrowser = findOwnerBrowser(w, c) !== null;
    return c.json({ isOwnerBrowser, isOwnersPlace: isOwnersPlace(w, c) });
  })
  // The page redeems the code of its address without a question. So this takes no code that someone
  // else could have created, to let the owner into another account.
  .post('/auth/owner', async (c) => {
    const code = (await readInput(c)).text('code', { max: 200 });
    // The owner may open an old address again, whose code has expired.
    const isOwnerBrowser =
      letOwnerIn(c, code) || authenticate(c.var.workspace, c)?.ownerBrowser !== undefined;
    return c.json({ isOwnerBrowser });
  })
  .post('/auth/pair', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const code = input.text('code', { max: 40 });
    // An app is recognized by its header or by `cookie: false` in the body. Leaving `cookie` out
    // does not count as false, so such a request is treated as coming from a browser.
    const isApp = isAppRequest(c) || input.optionalFlag('cookie') === false;
    // The owner's code is tried first, because it opens no session and `pair` would have to return
    // one. The answer therefore has no `id` and no `session`.
    if (!isApp && letOwnerIn(c, code)) return c.json({ ok: true, ...describeEnvironment() });
    const attempt = {
      code,
      label: input.optionalText('label'),
      attemptId: input.optionalText('attemptId'),
      agent: userAgentOf(c),
    };
    // `pair` is handed over as a callback, so that the attempt runs under the rate limiter for
    // this address. The result is used without `await`, so `pair` must stay synchronous.
    const opened = w.rateLimiter.attemptLongCode(remoteAddressOf(c), () => pair(w, attempt));
    return respondWithSession(c, opened, isApp);
  })
  .post('/auth/email/start', async (c) => {
    const w = c.var.workspace;
    await sendSignInCode(w, getSignInSource(c, readEmail(await readInput(c))));
    // The result of sending is not passed on. The page learns only where the code is to be found,
    // in the mail or in the log.
    return c.json({ ok: true, sentBy: w.mailer.sendsMail ? 'mail' : 'log' });
  })
  .post('/auth/email/verify', async (c) => {
    const input = await readInput(c);
    const email = input.text('email', { max: 254 }).trim().toLowerCase();
    const code = input.text('code').trim();
    const signedIn = signInByCode(c.var.workspace, getSignInSource(c, email), code, userAgentOf(c));
    // A `token` marks an opened session. Without one, the code was accepted but a second factor is
    // still due, so no session cookie is set and the facts for the next step go to the page.
    if ('token' in signedIn) return respondWithSession(c, signedIn);
    return c.json({ ok: true, status: 'second_factor_pending', ...signedIn });
  })
  .post('/auth/second-factor', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const opened = finishSecondFactor(w, {
      challengeId: input.text('challengeId'),
      code: input.text('code', { max: 40 }),
      sender: remoteAddressOf(c),
      // The account follows from the challenge and is not known here yet. So the browser is looked
      // up through a callback, once `finishSecondFactor` can name the account.
      findBrowser: (accountId) => findKnownBrowser(w, c, accountId),
    });
    return respondWithSession(c, opened);
  })
  .post('/auth/logout', (c) => {
    signOut(c);
    return c.json({ ok: true });
  })
  .post('/cloud-auth/logout', (c) => {
    // Must come before `signOut`, because a refusal afterwards would come too late to keep the
    // session.
    requireCsrfHeader(c);
    signOut(c);
    return c.json({ ok: true });
  });

/** The owner's browser has its cookie also while it has a session. */
const describeBrowser = (c: Context<ApiEnv>) => ({
  sessionId: c.var.caller.sessionId,
  ownerBrowser: findOwnerBrowser(c.var.workspace, c) ?? undefined,
});

/** Each signed-in browser counts as a device of the account. */
export const devices = new Hono<ApiEnv>()
  .post('/cloud-auth/tenant/ensure', (c) => {
    requireCsrfHeader(c);
    // Nothing is set up here. The client only gets the status that it waits for.
    return c.json({ ok: true, status: 'ready' });
  })
  .post('/auth/stream-ticket', (c) =>
    c.json({ ticket: issueStreamTicket(c.var.workspace, c.var.caller) }),
  )
  .put('/auth/name', async (c) => {
    const { workspace: w } = c.var;
    const input = await readInput(c);
    const name = input.text('name', { max: MAX_NAME_LENGTH, mayBeBlank: true });
    saveChosenName(w, w.accountId, name);
    return c.json({ ok: true });
  })
  .get('/auth/sessions', (c) => {
    const { workspace: w, caller } = c.var;
    return c.json({ sessions: listDevices(w, caller), current: caller.sessionId });
  })
  // Returns the sign-in codes that could not be mailed. Only the owner of this computer gets
  // them, who can read them in the log anyway.
  .get('/auth/codes-to-pass-on', (c) => {
    const { workspace: w, caller } = c.var;
    const isOwner = isComputerOwner(w) && canConfirmDevices(w, caller);
    return c.json({ codes: isOwner ? listCodesToPassOn(w) : [] });
  })
  .get('/tolva-devices', (c) => {
    const { workspace: w, caller } = c.var;
    // The same list as in `/auth/sessions`, under another key.
    return c.json({ devices: listDevices(w, caller), current: caller.sessionId });
  })
  .post('/tolva-devices/revoke-others', (c) => {
    const { workspace: w } = c.var;
    // Sorting makes the list independent of the order of the rows, so sessions 'b' and 'a' are
    // always given as 'a', 'b'. The step-up check then compares the same details for the same set
    // of devices. The list includes the caller's own session.
    const deviceIds = listSessions(w)
      .map(({ id }) => id)
      .sort();
    // Must run before any session is ended, because it throws if the extra proof is lacking.
    requireStepUp(c, 'revoke_all_devices', { deviceIds });
    return c.json({ ok: true, revoked: endOtherSessions(w, describeBrowser(c)) });
  })
  .post('/tolva-devices/end-owner-browsers', (c) => {
    return c.json({ ok: true, ended: endOtherOwnerAccess(c.var.workspace, describeBrowser(c)) });
  })
  .post('/tolva-devices/:id/revoke', (c) => {
    const { workspace: w, caller } = c.var;
    removeDevice(w, caller, c.req.param('id'), c.env.outgoing);
    return c.json({ ok: true });
  })
  .post('/tolva-devices/:id/confirm', async (c) => {
    (await readInput(c)).flag('confirmed');
    confirmDeviceByOwner(c.var.workspace, c.var.caller, c.req.param('id'));
    return c.json({ ok: true });
  })
  .post('/auth/pairing', async (c) => {
    const { workspace: w, caller } = c.var;
    const input = await readInput(c);
    // Without the field, the new device gets only the `client` scope.
    const requestedScopes = input.has('scopes') ? input.texts('scopes') : ['client'];
    // Filtering the known scopes instead of the requested ones drops unknown names without an
    // error. It also removes duplicates and gives a fixed order.
    const scopes = ALL_SCOPES.filter((scope) => requestedScopes.includes(scope));
    // A session can pass on only scopes that it has itself. Otherwise a limited device could pair
    // another one with more rights and use that instead.
    if (scopes.some((scope) => !caller.scopes.includes(scope))) {
      throw new ApiError(403, 'not_allowed', 'This session cannot give that right.');
    }
    // A client may ask for a shorter lifetime, down to 1000 ms. `PAIRING_CODE_TTL_MS` is both the
    // default and the upper bound.
    const offer = createPairingCode(w, {
      scopes,
      label: input.optionalText('label', { max: 200 }),
      ttlMs: input.optionalNumber('ttlMs', 1000, PAIRING_CODE_TTL_MS) ?? PAIRING_CODE_TTL_MS,
      madeBy: caller.sessionId,
    });
    // The code stands in the fragment, which browsers do not send to a server. So it stays out of
    // request logs and of the `Referer` header, and the page has to read it by script.
    const url = `${getDeviceOrigin(c)}/pair#code=${encodeURIComponent(offer.code)}`;
    return c.json({ ...offer, url });
  })
  .delete('/auth/pairing/:id', (c) => {
    revokePairing(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  })
  .post('/auth/pairing/:id/revoke', (c) => {
    revokePairing(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  });
