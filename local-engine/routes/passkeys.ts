import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { agentOf } from '../base/http/sender';
import { type ApiEnv, type Workspace, workspaceOf } from '../context';
import {
  confirmAuthenticator,
  emailOf,
  hasAuthenticator,
  removeAuthenticator,
  startAuthenticator,
} from '../people/authenticator';
import { needCaller } from '../people/identify';
import { needOwnerProof } from '../people/ownerProof';
import {
  askForNewPasskey,
  askForPasskey,
  checkPasskey,
  takeNewPasskey,
} from '../people/passkeyChecks';
import { placeOf } from '../people/passkeyPlace';
import { askWhoSignsIn, signInByPasskey } from '../people/passkeySignIn';
import { listPasskeys, type Passkey, revokePasskey } from '../people/passkeys';
import { giveStepUp } from '../people/passkeyTokens';
import { confirmDevice, needConfirmed } from '../people/trust';
import { keepInBrowser } from './session';

const placeOfCaller = (c: Context) => placeOf(c.req.header('host') ?? '');

const dateOf = (at: number | null | undefined) => (at ? new Date(at).toISOString() : null);

const describePasskey = (passkey: Passkey) => ({
  id: passkey.id,
  credentialId: passkey.id,
  label: passkey.label,
  transports: passkey.transports,
  backedUp: passkey.isBackedUp,
  createdAt: dateOf(passkey.createdAt),
  lastUsedAt: dateOf(passkey.lastUsedAt),
  revokedAt: dateOf(passkey.revokedAt),
});

/** What is asked for with a passkey: to be let in, or the yes of somebody who is in already. */
function readAsked(c: Context<ApiEnv>, input: Input) {
  const nobody = c.var.workspace;
  const action = input.text('action');
  if (action === 'login') return { nobody };
  const digest = input.optionalText('actionDigest', { max: 64 });
  const { accountId, sessionId } = needCaller(nobody, c);
  const w = workspaceOf(nobody, accountId);
  return { w, sessionId, digest, purpose: `confirm ${action} ${digest ?? ''}` };
}

/** A browser asks for these before it has a session, too. */
export const passkeyAnswers = new Hono<ApiEnv>()
  .post('/tolva-passkeys/auth/options', async (c) => {
    const { nobody, w, purpose } = readAsked(c, await readInput(c));
    const place = placeOfCaller(c);
    const asked = nobody
      ? await askWhoSignsIn(nobody, place)
      : await askForPasskey(w, place, purpose);
    return c.json({ ok: true, ...asked });
  })
  .post('/tolva-passkeys/auth/verify', async (c) => {
    const input = await readInput(c);
    const { nobody, w, sessionId, purpose, digest } = readAsked(c, input);
    const place = placeOfCaller(c);
    const answer = {
      challengeId: input.text('challengeId'),
      response: input.record('response').fields,
    };
    if (nobody) {
      keepInBrowser(c, await signInByPasskey(nobody, place, { ...answer, agent: agentOf(c) }));
      return c.json({ ok: true });
    }
    await checkPasskey(w, place, { ...answer, purpose });
    if (sessionId) confirmDevice(w, sessionId);
    return c.json({ ok: true, stepUpToken: digest ? giveStepUp(w, digest) : null });
  });

/** For what changes the ways by which the owner comes in. */
function workspaceOfConfirmed(c: Context<ApiEnv>): Workspace {
  needConfirmed(c.var.workspace, c.var.caller);
  return c.var.workspace;
}

export const passkeys = new Hono<ApiEnv>()
  .get('/tolva-passkeys', (c) => {
    const w = c.var.workspace;
    const known = listPasskeys(w);
    return c.json({
      ok: true,
      rpId: placeOfCaller(c).rpId,
      supported: true,
      items: known.map(describePasskey),
      recovery2fa: {
        passkeyEnabled: known.some(({ revokedAt }) => revokedAt === null),
        totpAvailable: emailOf(w, w.accountId) !== null,
        totpEnabled: hasAuthenticator(w, w.accountId),
      },
    });
  })
  .post('/tolva-passkeys/register/options', async (c) => {
    const w = workspaceOfConfirmed(c);
    needOwnerProof(c, await readInput(c), 'add_passkey');
    const place = placeOfCaller(c);
    const asked = await askForNewPasskey(w, place);
    return c.json({ ok: true, rpIdHint: place.rpId, ...asked });
  })
  .post('/tolva-passkeys/register/verify', async (c) => {
    const input = await readInput(c);
    await takeNewPasskey(workspaceOfConfirmed(c), placeOfCaller(c), {
      label: input.text('label', { max: 80 }).trim(),
      challengeId: input.text('challengeId'),
      response: input.record('response').fields,
    });
    return c.json({ ok: true });
  })
  .post('/tolva-passkeys/totp/setup', async (c) => {
    const w = workspaceOfConfirmed(c);
    needOwnerProof(c, await readInput(c), 'connect_authenticator');
    return c.json({ ok: true, otpauthUri: startAuthenticator(w) });
  })
  .post('/tolva-passkeys/totp/verify', async (c) => {
    const code = (await readInput(c)).text('code');
    return c.json({ ok: true, backupCodes: confirmAuthenticator(workspaceOfConfirmed(c), code) });
  })
  .post('/tolva-passkeys/totp/disable', async (c) => {
    const w = workspaceOfConfirmed(c);
    needOwnerProof(c, await readInput(c), 'disconnect_authenticator');
    removeAuthenticator(w);
    return c.json({ ok: true });
  })
  .post('/tolva-passkeys/:id/revoke', async (c) => {
    const id = c.req.param('id');
    needOwnerProof(c, await readInput(c), 'revoke_passkey', { passkeyId: id });
    revokePasskey(c.var.workspace, id);
    return c.json({ ok: true });
  });
