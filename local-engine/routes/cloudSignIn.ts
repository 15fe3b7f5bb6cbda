import { type Context, Hono } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { ApiError } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import { remoteAddressOf, userAgentOf } from '../base/http/remoteAddress';
import { requireCsrfHeader, requireOwnScript } from '../base/http/requestGuard';
import { newId } from '../base/ids';
import type { ApiEnv, Engine } from '../context';
import {
  canSignIn,
  hasAccount,
  hasGuests,
  markInvitationUsed,
  requireInvitation,
} from '../people/accountInvites';
import { findOrCreateAccount } from '../people/accounts';
import { authenticate } from '../people/authenticate';
import { consumeCode, sendCode } from '../people/emailCodes';
import { signInByVerifiedEmail } from '../people/emailSignIn';
import { findKnownBrowserByEmail } from '../people/knownBrowsers';
import { findVerifiedEmail, saveVerifiedEmail } from '../people/verifiedEmails';
import { findInviteOfVisitor, saveInviteCookie } from '../rooms/inviteCookie';
import { describeRoomInvite } from '../rooms/roomInvites';
import { describeInviteLink } from '../sharing/botInvites';
import { limitCodeGuesses } from '../sharing/limitCodeGuesses';
import { readEmail, respondWithSession } from './session';

/** The landing page has its own codes for these errors. */
const errorCodes: Record<string, string> = {
  bad_email: 'invalid_email',
  email_code_wrong: 'invalid_otp_code',
  // Not `invalid_otp_code`, because no code works until the person asks for a new one.
  email_code_expired: 'challenge_missing',
};

async function withLandingPageErrors<Result>(
  work: () => Result | Promise<Result>,
): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    const name = error instanceof ApiError && errorCodes[error.code];
    throw name ? new ApiError(error.status, name, error.message) : error;
  }
}

type Call = Context<ApiEnv>;

/**
 * This cookie belongs to a browser that has proven its e-mail address but still needs an
 * invitation.
 */
const addressCookieName = (c: Call) => `tolva_address_${c.var.workspace.settings.port}`;
const getProvenAddress = (c: Call) =>
  findVerifiedEmail(c.var.workspace, getCookie(c, addressCookieName(c)));

/** Accounts with an authenticator app need its code before they get a session. */
function respondToSignIn(c: Call, signedIn: ReturnType<typeof signInByVerifiedEmail>) {
  if ('token' in signedIn) return respondWithSession(c, signedIn);
  return c.json({ ok: true, status: 'second_factor_pending', ...signedIn });
}

/** Where the sign-in codes go. The client shows it before the person asks for a code. */
const getCodeChannel = ({ mailer }: Pick<Engine, 'mailer'>) => (mailer.sendsMail ? 'mail' : 'log');

/**
 * The sign-in of the landing page: an e-mail address, its code, and an invitation if one is
 * needed.
 */
export const cloudSignIn = new Hono<ApiEnv>()
  .get('/cloud-auth/email', (c) => {
    const w = c.var.workspace;
    return c.json({ ok: true, isOffered: hasGuests(w), sentBy: getCodeChannel(w) });
  })
  // Returns whether an invitation is still valid. For the long token of a link the response also
  // contains who sent it and where it leads. A short bot code can be guessed, so it reveals
  // nothing else.
  .get('/cloud-auth/invite', (c) => {
    // Otherwise another page could use up the visitor's attempts.
    requireOwnScript(c);
    const w = c.var.workspace;
    const [, room, token = ''] = /^(\/g\/)?(.*)$/.exec(c.req.query('code') ?? '') ?? [];
    const readInvite = () =>
      room ? { room: describeRoomInvite(w, token) } : { bot: describeInviteLink(w, token) };
    const found = limitCodeGuesses(w, readInvite, remoteAddressOf(c));
    saveInviteCookie(w, c, token);
    return c.json({ ok: true, ...found });
  })
  .post('/cloud-auth/email/start', (c) =>
    withLandingPageErrors(async () => {
      requireCsrfHeader(c);
      const w = c.var.workspace;
      const input = await readInput(c);
      const email = readEmail(input);
      const inviteCode = input.optionalText('inviteCode', { max: 70 });
      const requester = findKnownBrowserByEmail(w, c, email) ?? remoteAddressOf(c);
      const mayEnter = w.rateLimiter.attempt(requester, () => {
        if (canSignIn(w, email, findInviteOfVisitor(w, c, email) !== undefined)) return true;
        // People whose access was removed learn this only after entering the code, so that others
        // cannot find out.
        if (hasAccount(w, email)) return false;
        if (inviteCode) requireInvitation(w, inviteCode);
        else throw new ApiError(403, 'invite_code_required', 'This address needs an invitation.');
        return true;
      });
      w.rateLimiter.countMail(requester);
      const challengeId = newId();
      await sendCode(w, `${challengeId} ${email}`, email, mayEnter ? requester : undefined);
      return c.json({ ok: true, challengeId, sentBy: getCodeChannel(w) });
    }),
  )
  .post('/cloud-auth/email/verify', (c) =>
    withLandingPageErrors(async () => {
      requireCsrfHeader(c);
      const w = c.var.workspace;
      const input = await readInput(c);
      const email = readEmail(input);
      const key = `${input.text('challengeId', { max: 128 })} ${email}`;
      const code = input.text('code', { max: 20 }).trim();
      const browser = findKnownBrowserByEmail(w, c, email);
      w.rateLimiter.attempt(browser ?? remoteAddressOf(c), () =>
        consumeCode(w, key, code, browser),
      );
      const invitedBy = findInviteOfVisitor(w, c, email);
      if (canSignIn(w, email, invitedBy !== undefined))
        return respondToSignIn(
          c,
          signInByVerifiedEmail(w, { email, agent: userAgentOf(c), invitedBy }),
        );
      setCookie(c, addressCookieName(c), saveVerifiedEmail(w, email), {
        path: '/api/cloud-auth',
        httpOnly: true,
        sameSite: 'Lax',
      });
      return c.json({ ok: true, status: 'verified' });
    }),
  )
  .get('/cloud-auth/session', (c) => {
    const w = c.var.workspace;
    const isSignedIn = authenticate(w, c) !== null;
    const email = isSignedIn ? null : getProvenAddress(c);
    return c.json({
      authenticated: isSignedIn || email !== null,
      inviteEntitled: isSignedIn,
      inviteRevoked: email !== null && hasAccount(w, email) && !canSignIn(w, email),
    });
  })
  .post('/cloud-auth/invite/redeem', (c) =>
    withLandingPageErrors(async () => {
      requireCsrfHeader(c);
      const w = c.var.workspace;
      const inviteCode = (await readInput(c)).text('inviteCode', { max: 70 });
      const email = getProvenAddress(c);
      if (!email) {
        if (authenticate(w, c)) return c.json({ ok: true });
        throw new ApiError(401, 'challenge_missing', 'Ask for a code by email first.');
      }
      const opened = w.rateLimiter.attempt(remoteAddressOf(c), () =>
        w.db.transaction(() => {
          // The first response may have been lost. In that case the invitation has already been
          // used for this address.
          if (!canSignIn(w, email)) {
            const invitation = requireInvitation(w, inviteCode);
            markInvitationUsed(w, invitation.email, findOrCreateAccount(w, email));
          }
          return signInByVerifiedEmail(w, { email, agent: userAgentOf(c) });
        }),
      );
      return respondToSignIn(c, opened);
    }),
  );
