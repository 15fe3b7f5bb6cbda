/*
 * Serves passkeys and the authenticator app in two routers. Passkey work takes two calls: an
 * options call starts a challenge, and a verify call hands back its challengeId with the browser's
 * response. In passkeySignIn that pair either opens a session or confirms an action of a person
 * already signed in, as readPurpose decides. The passkeys router manages a known account, and its
 * changes demand a confirmed device, a proof by the owner, or both.
 */
import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { userAgentOf } from '../base/http/remoteAddress';
import { type ApiEnv, type Workspace, workspaceOf } from '../context';
import { requireCaller } from '../people/authenticate';
import {
  confirmAuthenticator,
  emailOf,
  hasAuthenticator,
  removeAuthenticator,
  startAuthenticator,
} from '../people/authenticator';
import { confirmDevice, requireConfirmedDevice } from '../people/confirmedDevices';
import { requireOwnerProof } from '../people/ownerProof';
import {
  finishPasskeyCheck,
  finishPasskeyRegistration,
  startPasskeyCheck,
  startPasskeyRegistration,
} from '../people/passkeyChecks';
import { signInByPasskey, startPasskeySignIn } from '../people/passkeySignIn';
import { passkeySiteOf } from '../people/passkeySite';
import { listPasskeys, type Passkey, revokePasskey } from '../people/passkeys';
import { issueStepUpToken } from '../people/passkeyTokens';
import { saveSessionInBrowser } from './session';

/**
 * Passkeys are bound to a site, so the host name under which the browser comes decides which of
 * them it can use.
 */
const getPasskeySite = (c: Context) => passkeySiteOf(c.req.header('host') ?? '');

/**
 * Null, undefined and 0 all become null; 1000 becomes “1970-01-01T00:00:01.000Z”.
 */
const formatDate = (at: number | null | undefined) => (at ? new Date(at).toISOString() : null);

const describePasskey = (passkey: Passkey) => ({
  id: passkey.id,
  credentialId: passkey.id,
  label: passkey.label,
  transports: passkey.transports,
  backedUp: passkey.isBackedUp,
  createdAt: formatDate(passkey.createdAt),
  lastUsedAt: formatDate(passkey.lastUsedAt),
  revokedAt: formatDate(passkey.revokedAt),
});

/**
 * Reads what the passkey is used for. For a sign-in, only `nobody` is returned: the workspace of
 * a visitor without an account. Otherwise the passkey confirms an action of a person who is
 * signed in already.
 */
function readPurpose(c: Context<ApiEnv>, input: Input) {
  // The two return shapes share no field, so callers test nobody to learn which case they have,
  // and the other fields are then known to be there or not.
  const nobody = c.var.workspace;
  const action = input.text('action');
  if (action === 'login') return { nobody };
  const digest = input.optionalText('actionDigest', { max: 64 });
  const { accountId, sessionId } = requireCaller(nobody, c);
  const w = workspaceOf(nobody, accountId);
  // The action “delete” with the digest “ab12” gives “confirm delete ab12”. Options and verify
  // each build this text anew from their own body, so the client has to send the same action and
  // digest both times.
  return { w, sessionId, digest, purpose: `confirm ${action} ${digest ?? ''}` };
}

/** These calls also work before the browser has a session. */
export const passkeySignIn = new Hono<ApiEnv>()
  .post('/tolva-passkeys/auth/options', async (c) => {
    const { nobody, w, purpose } = readPurpose(c, await readInput(c));
    const site = getPasskeySite(c);
    // A sign-in has no account yet and starts from the visitor's workspace; a confirmation starts
    // in the workspace of the signed-in account and carries its purpose.
    const options = nobody
      ? await startPasskeySignIn(nobody, site)
      : await startPasskeyCheck(w, site, purpose);
    return c.json({ ok: true, ...options });
  })
  .post('/tolva-passkeys/auth/verify', async (c) => {
    const input = await readInput(c);
    const { nobody, w, sessionId, purpose, digest } = readPurpose(c, input);
    const site = getPasskeySite(c);
    const answer = {
      challengeId: input.text('challengeId'),
      response: input.record('response').fields,
    };
    // The session is saved after signInByPasskey has resolved; if that throws, the browser gets
    // none.
    if (nobody) {
      saveSessionInBrowser(
        c,
        await signInByPasskey(nobody, site, { ...answer, agent: userAgentOf(c) }),
      );
      return c.json({ ok: true });
    }
    await finishPasskeyCheck(w, site, { ...answer, purpose });
    // Reached only once the passkey check has passed. From here on requireConfirmedDevice can
    // accept this session, which is what the changes in the other router ask for.
    if (sessionId) confirmDevice(w, sessionId);
    // The token is issued for one digest, so a confirmation without a digest marks the device but
    // yields no token.
    return c.json({ ok: true, stepUpToken: digest ? issueStepUpToken(w, digest) : null });
  });

/** Only confirmed devices may change how the owner signs in. */
function requireConfirmedWorkspace(c: Context<ApiEnv>): Workspace {
  // Throws for a device that is not confirmed, so code after this call may rely on the
  // confirmation.
  requireConfirmedDevice(c.var.workspace, c.var.caller);
  return c.var.workspace;
}

export const passkeys = new Hono<ApiEnv>()
  .get('/tolva-passkeys', (c) => {
    const w = c.var.workspace;
    // The list includes revoked passkeys, which carry a revokedAt. For passkeyEnabled at least one
    // must still have null there.
    const all = listPasskeys(w);
    return c.json({
      ok: true,
      rpId: getPasskeySite(c).rpId,
      supported: true,
      items: all.map(describePasskey),
      recovery2fa: {
        passkeyEnabled: all.some(({ revokedAt }) => revokedAt === null),
        totpAvailable: emailOf(w, w.accountId) !== null,
        totpEnabled: hasAuthenticator(w, w.accountId),
      },
    });
  })
  .post('/tolva-passkeys/register/options', async (c) => {
    const w = requireConfirmedWorkspace(c);
    // The proof is asked for under a name of its own for each kind of change, and before a
    // challenge exists. Registration is finished by the verify call below, which needs the
    // challengeId from this answer.
    requireOwnerProof(c, await readInput(c), 'add_passkey');
    const site = getPasskeySite(c);
    const options = await startPasskeyRegistration(w, site);
    return c.json({ ok: true, rpIdHint: site.rpId, ...options });
  })
  .post('/tolva-passkeys/register/verify', async (c) => {
    const input = await readInput(c);
    // Arguments are evaluated from left to right, so an unconfirmed device is refused before the
    // fields of the body are looked at.
    await finishPasskeyRegistration(requireConfirmedWorkspace(c), getPasskeySite(c), {
      label: input.text('label', { max: 80 }).trim(),
      challengeId: input.text('challengeId'),
      response: input.record('response').fields,
    });
    return c.json({ ok: true });
  })
  .post('/tolva-passkeys/totp/setup', async (c) => {
    const w = requireConfirmedWorkspace(c);
    requireOwnerProof(c, await readInput(c), 'connect_authenticator');
    return c.json({ ok: true, otpauthUri: startAuthenticator(w) });
  })
  .post('/tolva-passkeys/totp/verify', async (c) => {
    // Setup above only hands out the URI; this call finishes the connection with a code from the
    // app and returns the backup codes.
    const code = (await readInput(c)).text('code');
    return c.json({
      ok: true,
      backupCodes: confirmAuthenticator(requireConfirmedWorkspace(c), code),
    });
  })
  .post('/tolva-passkeys/totp/disable', async (c) => {
    const w = requireConfirmedWorkspace(c);
    requireOwnerProof(c, await readInput(c), 'disconnect_authenticator');
    removeAuthenticator(w);
    return c.json({ ok: true });
  })
  .post('/tolva-passkeys/:id/revoke', async (c) => {
    const id = c.req.param('id');
    // The proof is requested for this very passkey id, together with the action, before anything
    // is revoked.
    requireOwnerProof(c, await readInput(c), 'revoke_passkey', { passkeyId: id });
    revokePasskey(c.var.workspace, id);
    return c.json({ ok: true });
  });
