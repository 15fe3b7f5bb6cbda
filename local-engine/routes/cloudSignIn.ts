import { type Context, Hono } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { needMarker } from '../base/http/guard';
import { readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { agentOf, senderOf } from '../base/http/sender';
import { newId } from '../base/ids';
import type { ApiEnv, Engine } from '../context';
import { accountOfEmail } from '../people/accounts';
import { giveCode, takeCode } from '../people/emailCodes';
import { signInReader } from '../people/emailSignIn';
import { identify } from '../people/identify';
import { hasAccount, hasGuests, isWelcome, needInvitation, noteUse } from '../people/invitations';
import { findBrowserOf } from '../people/knownBrowsers';
import { keepProven, provenAddress } from '../people/provenAddresses';
import { describeInvitation } from '../rooms/invites';
import { findInvitation, keepInvite } from '../rooms/visitor';
import { describeLink } from '../sharing/invites';
import { tryCode } from '../sharing/tryCode';
import { letIn, readEmail } from './session';

/** What the landing page calls the refusals that other ways in know as well. */
const names: Record<string, string> = {
  bad_email: 'invalid_email',
  email_code_wrong: 'invalid_otp_code',
  // Not that it does not match: no code will do before a new one is asked for.
  email_code_expired: 'challenge_missing',
};

async function inItsWords<Result>(work: () => Result | Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    const name = error instanceof Refusal && names[error.code];
    throw name ? new Refusal(error.status, name, error.message) : error;
  }
}

type Call = Context<ApiEnv>;

/** Of this browser: it has shown to read an address, and still needs an invitation. */
const cookieName = (c: Call) => `tolva_address_${c.var.workspace.settings.port}`;
const addressOf = (c: Call) => provenAddress(c.var.workspace, getCookie(c, cookieName(c)));

/** An account with an authenticator app is asked for a code of it before anybody comes in. */
function answer(c: Call, signedIn: ReturnType<typeof signInReader>) {
  if ('token' in signedIn) return letIn(c, signedIn);
  return c.json({ ok: true, status: 'second_factor_pending', ...signedIn });
}

/** Where the codes go. Whoever signs in shall know it before they ask for one. */
const sentBy = ({ postbox }: Pick<Engine, 'postbox'>) => (postbox.sendsMail ? 'mail' : 'log');

/** The sign-in of the landing page: an address, its code, and an invitation where one is needed. */
export const cloudSignIn = new Hono<ApiEnv>()
  .get('/cloud-auth/email', (c) => {
    const w = c.var.workspace;
    return c.json({ ok: true, isOffered: hasGuests(w), sentBy: sentBy(w) });
  })
  // Whoever is invited learns whether they still are. The long token of a link shows besides who has sent it
  // and where it leads; the short code of a bot, which can be guessed, shows no more.
  .get('/cloud-auth/invite', (c) => {
    const w = c.var.workspace;
    const [, room, token = ''] = /^(\/g\/)?(.*)$/.exec(c.req.query('code') ?? '') ?? [];
    const look = () =>
      room ? { room: describeInvitation(w, token) } : { bot: describeLink(w, token) };
    const found = tryCode(w, look, senderOf(c));
    keepInvite(w, c, token);
    return c.json({ ok: true, ...found });
  })
  .post('/cloud-auth/email/start', (c) =>
    inItsWords(async () => {
      needMarker(c);
      const w = c.var.workspace;
      const input = await readInput(c);
      const email = readEmail(input);
      const inviteCode = input.optionalText('inviteCode', { max: 70 });
      const asker = findBrowserOf(w, c, email) ?? senderOf(c);
      const mayEnter = w.tries.from(asker, () => {
        if (isWelcome(w, email, findInvitation(w, c) !== undefined)) return true;
        // Whose access was taken back learns it only after the code, as nobody else shall know.
        if (hasAccount(w, email)) return false;
        if (inviteCode) needInvitation(w, inviteCode);
        else throw new Refusal(403, 'invite_code_required', 'This address needs an invitation.');
        return true;
      });
      w.tries.letterFrom(asker);
      const challengeId = newId();
      await giveCode(w, `${challengeId} ${email}`, email, mayEnter ? asker : undefined);
      return c.json({ ok: true, challengeId, sentBy: sentBy(w) });
    }),
  )
  .post('/cloud-auth/email/verify', (c) =>
    inItsWords(async () => {
      needMarker(c);
      const w = c.var.workspace;
      const input = await readInput(c);
      const email = readEmail(input);
      const key = `${input.text('challengeId', { max: 128 })} ${email}`;
      const code = input.text('code', { max: 20 }).trim();
      const browser = findBrowserOf(w, c, email);
      w.tries.from(browser ?? senderOf(c), () => takeCode(w, key, code, browser));
      const invitedBy = findInvitation(w, c);
      if (isWelcome(w, email, invitedBy !== undefined))
        return answer(c, signInReader(w, { email, agent: agentOf(c), invitedBy }));
      setCookie(c, cookieName(c), keepProven(w, email), {
        path: '/api/cloud-auth',
        httpOnly: true,
        sameSite: 'Lax',
      });
      return c.json({ ok: true, status: 'verified' });
    }),
  )
  .get('/cloud-auth/session', (c) => {
    const w = c.var.workspace;
    const isIn = identify(w, c) !== null;
    const email = isIn ? null : addressOf(c);
    return c.json({
      authenticated: isIn || email !== null,
      inviteEntitled: isIn,
      inviteRevoked: email !== null && hasAccount(w, email) && !isWelcome(w, email),
    });
  })
  .post('/cloud-auth/invite/redeem', (c) =>
    inItsWords(async () => {
      needMarker(c);
      const w = c.var.workspace;
      const inviteCode = (await readInput(c)).text('inviteCode', { max: 70 });
      const email = addressOf(c);
      if (!email) {
        if (identify(w, c)) return c.json({ ok: true });
        throw new Refusal(401, 'challenge_missing', 'Ask for a code by e-mail first.');
      }
      const opened = w.tries.from(senderOf(c), () =>
        w.db.transaction(() => {
          // An answer may have been lost: then the invitation has let this address in already.
          if (!isWelcome(w, email)) {
            const invitation = needInvitation(w, inviteCode);
            noteUse(w, invitation.email, accountOfEmail(w, email));
          }
          return signInReader(w, { email, agent: agentOf(c) });
        }),
      );
      return answer(c, opened);
    }),
  );
