import { hostname } from 'node:os';
import { type Context, Hono } from 'hono';
import { PAIRING_CODE_TTL_MS } from '../../src/engine/pairingCode';
import { needMarker } from '../base/http/guard';
import { type Input, readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { agentOf, senderOf } from '../base/http/sender';
import { type ApiEnv, workspaceOf } from '../context';
import { ownsComputer } from '../people/access';
import { listCodesToPassOn } from '../people/emailCodes';
import { sendSignInCode, signInByCode } from '../people/emailSignIn';
import { identify, readToken } from '../people/identify';
import { findBrowser, findBrowserOf, isRemembered, rememberBrowser } from '../people/knownBrowsers';
import { keepOwnName, knownNameOf, LONGEST_NAME } from '../people/names';
import { offerPairing, pair, withdrawPairing } from '../people/pairing';
import { needStepUp } from '../people/passkeyTokens';
import { finishSignIn } from '../people/secondFactor';
import {
  ALL_SCOPES,
  describeSession,
  endOtherSessions,
  endSession,
  findCaller,
  listSessions,
  type OpenedSession,
  readSessionCookie,
  sessionCookie,
} from '../people/sessions';
import { giveStreamTicket } from '../people/streamTickets';
import { isTrusted, listDevices, putOut, replaceSession, trustDevice } from '../people/trust';
import { findInvitation } from '../rooms/visitor';
import { deviceOrigin } from './originElsewhere';

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

export function readEmail(input: Input): string {
  const email = input.text('email', { max: 254 }).trim().toLowerCase();
  if (EMAIL.test(email)) return email;
  throw new Refusal(400, 'bad_email', 'This is not an e-mail address.', 'email');
}

/** Ends the caller's session, if there is one, and takes its cookie back. */
function signOut(c: Context<ApiEnv>): void {
  const w = c.var.workspace;
  const caller = identify(w, c);
  if (caller?.sessionId) {
    endSession(workspaceOf(w, caller.accountId), caller.sessionId, 'signedOut');
  }
  c.header('set-cookie', sessionCookie(w, null));
}

/** A page with https must never show its cookies on an address without. */
const isSecure = (c: Context): boolean =>
  (c.req.header('origin') ?? c.req.header('referer') ?? '').startsWith('https:');

/** Puts the new session into the browser that asks, in place of the one that it had. */
export function keepInBrowser(c: Context<ApiEnv>, { id, token }: OpenedSession): void {
  const w = c.var.workspace;
  const before = findCaller(w, readSessionCookie(w, c.req.header('cookie')) ?? '');
  if (before) replaceSession(w, before, id, c.env.outgoing);
  c.header('set-cookie', sessionCookie(w, token) + (isSecure(c) ? '; Secure' : ''));
  rememberBrowser(w, c, id, isSecure(c));
}

/** Hands over the new session: a browser keeps it in a cookie, an app takes the token itself. */
export function giveSession(
  c: Context<ApiEnv>,
  opened: OpenedSession,
  isApp = c.req.header('x-tolva-app') === '1',
) {
  const { token, ...session } = opened;
  if (!isApp) keepInBrowser(c, opened);
  return { session, environment: { label: hostname() }, ...(isApp && { token }) };
}

export const letIn = (c: Context<ApiEnv>, opened: OpenedSession, isApp?: boolean) =>
  c.json({ ok: true, id: opened.id, ...giveSession(c, opened, isApp) });

const comerIn = (c: Context<ApiEnv>, email: string) => ({
  email,
  sender: senderOf(c),
  browser: findBrowserOf(c.var.workspace, c, email),
  invitedBy: findInvitation(c.var.workspace, c),
});

export const session = new Hono<ApiEnv>()
  .get('/auth/session', (c) => {
    const w = c.var.workspace;
    const caller = identify(w, c);
    // Whoever invites somebody must be able to tell them where their code is.
    const codes = w.postbox.sendsMail ? {} : { codesInLog: true };
    const name = caller && knownNameOf(w, caller.accountId);
    if (caller?.sessionId) {
      const mine = listSessions(workspaceOf(w, caller.accountId));
      const row = mine.find((one) => one.id === caller.sessionId);
      if (row) {
        const isInBrowser = readSessionCookie(w, c.req.header('cookie')) === readToken(w, c);
        if (isInBrowser && !isRemembered(w, c)) rememberBrowser(w, c, row.id, isSecure(c));
        const label = row.personName ?? row.label;
        const facts = { ...describeSession(row), label, name, person: caller.accountId, ...codes };
        return c.json({ kind: 'session', authenticated: true, ...facts });
      }
    }
    if (caller) return c.json({ kind: 'loopback', scopes: caller.scopes, name, ...codes });
    if (readToken(w, c) !== null) {
      throw new Refusal(401, 'signed_out', 'This session is over. Sign in to go on.');
    }
    return c.json({ kind: 'anonymous', authenticated: false });
  })
  .post('/auth/pair', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const attempt = {
      code: input.text('code', { max: 40 }),
      label: input.optionalText('label'),
      attemptId: input.optionalText('attemptId'),
      agent: agentOf(c),
    };
    const opened = w.tries.longCode(senderOf(c), () => pair(w, attempt));
    return letIn(c, opened, input.optionalFlag('cookie') === false);
  })
  .post('/auth/email/start', async (c) => {
    const w = c.var.workspace;
    await sendSignInCode(w, comerIn(c, readEmail(await readInput(c))));
    return c.json({ ok: true, sentBy: w.postbox.sendsMail ? 'mail' : 'log' });
  })
  .post('/auth/email/verify', async (c) => {
    const input = await readInput(c);
    const email = input.text('email', { max: 254 }).trim().toLowerCase();
    const code = input.text('code').trim();
    const signedIn = signInByCode(c.var.workspace, comerIn(c, email), code, agentOf(c));
    if ('token' in signedIn) return letIn(c, signedIn);
    return c.json({ ok: true, status: 'second_factor_pending', ...signedIn });
  })
  .post('/auth/second-factor', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const opened = finishSignIn(w, {
      challengeId: input.text('challengeId'),
      code: input.text('code', { max: 40 }),
      sender: senderOf(c),
      findBrowser: (accountId) => findBrowser(w, c, accountId),
    });
    return letIn(c, opened);
  })
  .post('/auth/logout', (c) => {
    signOut(c);
    return c.json({ ok: true });
  })
  .post('/cloud-auth/logout', (c) => {
    needMarker(c);
    signOut(c);
    return c.json({ ok: true });
  });

/** Devices as the account sees them: each signed-in browser is one. */
export const devices = new Hono<ApiEnv>()
  .post('/cloud-auth/tenant/ensure', (c) => {
    needMarker(c);
    return c.json({ ok: true, status: 'ready' });
  })
  .post('/auth/stream-ticket', (c) =>
    c.json({ ticket: giveStreamTicket(c.var.workspace, c.var.caller) }),
  )
  .put('/auth/name', async (c) => {
    const { workspace: w } = c.var;
    const name = (await readInput(c)).text('name', { max: LONGEST_NAME, mayBeBlank: true }).trim();
    keepOwnName(w, w.accountId, name);
    return c.json({ ok: true });
  })
  .get('/auth/sessions', (c) => {
    const { workspace: w, caller } = c.var;
    return c.json({ sessions: listDevices(w, caller), current: caller.sessionId });
  })
  // Whoever reads the engine's log finds them there too. For everybody else there are none.
  .get('/auth/codes-to-pass-on', (c) => {
    const { workspace: w, caller } = c.var;
    const isOwner = ownsComputer(w) && isTrusted(w, caller);
    return c.json({ codes: isOwner ? listCodesToPassOn(w) : [] });
  })
  .get('/tolva-devices', (c) => {
    const { workspace: w, caller } = c.var;
    return c.json({ devices: listDevices(w, caller), current: caller.sessionId });
  })
  .post('/tolva-devices/revoke-others', (c) => {
    const { workspace: w, caller } = c.var;
    const deviceIds = listSessions(w)
      .map(({ id }) => id)
      .sort();
    needStepUp(c, 'revoke_all_devices', { deviceIds });
    return c.json({ ok: true, revoked: endOtherSessions(w, caller.sessionId) });
  })
  .post('/tolva-devices/:id/revoke', (c) => {
    const { workspace: w, caller } = c.var;
    putOut(w, caller, c.req.param('id'), c.env.outgoing);
    return c.json({ ok: true });
  })
  .post('/tolva-devices/:id/confirm', async (c) => {
    (await readInput(c)).flag('confirmed');
    trustDevice(c.var.workspace, c.var.caller, c.req.param('id'));
    return c.json({ ok: true });
  })
  .post('/auth/pairing', async (c) => {
    const { workspace: w, caller } = c.var;
    const input = await readInput(c);
    const wanted = input.has('scopes') ? input.texts('scopes') : ['client'];
    const scopes = ALL_SCOPES.filter((scope) => wanted.includes(scope));
    if (scopes.some((scope) => !caller.scopes.includes(scope))) {
      throw new Refusal(403, 'not_allowed', 'This session may not give that right.');
    }
    const offer = offerPairing(w, {
      scopes,
      label: input.optionalText('label', { max: 200 }),
      ttlMs: input.optionalNumber('ttlMs', 1000, PAIRING_CODE_TTL_MS) ?? PAIRING_CODE_TTL_MS,
      madeBy: caller.sessionId,
    });
    const url = `${deviceOrigin(c)}/pair#code=${encodeURIComponent(offer.code)}`;
    return c.json({ ...offer, url });
  })
  .delete('/auth/pairing/:id', (c) => {
    withdrawPairing(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  })
  .post('/auth/pairing/:id/revoke', (c) => {
    withdrawPairing(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  });
