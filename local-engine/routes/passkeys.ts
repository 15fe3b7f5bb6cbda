import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import {
  askForNewPasskey,
  askForPasskey,
  checkPasskey,
  placeOf,
  takeNewPasskey,
} from '../people/passkeyChecks';
import { listPasskeys, type Passkey, revokePasskey } from '../people/passkeys';
import { giveStepUp } from '../people/passkeyTokens';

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

function readConfirmed(input: Input) {
  const digest = input.optionalText('actionDigest', { max: 64 });
  return { digest, purpose: `confirm ${input.text('action')} ${digest ?? ''}` };
}

export const passkeys = new Hono<ApiEnv>()
  .get('/tolva-passkeys', (c) => {
    const known = listPasskeys(c.var.workspace);
    return c.json({
      ok: true,
      rpId: placeOfCaller(c).rpId,
      supported: true,
      items: known.map(describePasskey),
      recovery2fa: {
        passkeyEnabled: known.some(({ revokedAt }) => revokedAt === null),
        totpAvailable: false,
        totpEnabled: false,
      },
    });
  })
  .post('/tolva-passkeys/register/options', async (c) => {
    const place = placeOfCaller(c);
    const asked = await askForNewPasskey(c.var.workspace, place);
    return c.json({ ok: true, rpIdHint: place.rpId, ...asked });
  })
  .post('/tolva-passkeys/register/verify', async (c) => {
    const input = await readInput(c);
    await takeNewPasskey(c.var.workspace, placeOfCaller(c), {
      label: input.text('label', { max: 80 }).trim(),
      challengeId: input.text('challengeId'),
      response: input.record('response').fields,
    });
    return c.json({ ok: true });
  })
  .post('/tolva-passkeys/auth/options', async (c) => {
    const { purpose } = readConfirmed(await readInput(c));
    const asked = await askForPasskey(c.var.workspace, placeOfCaller(c), purpose);
    return c.json({ ok: true, ...asked });
  })
  .post('/tolva-passkeys/auth/verify', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { purpose, digest } = readConfirmed(input);
    await checkPasskey(w, placeOfCaller(c), {
      purpose,
      challengeId: input.text('challengeId'),
      response: input.record('response').fields,
    });
    return c.json({ ok: true, stepUpToken: digest ? giveStepUp(w, digest) : null });
  })
  .post('/tolva-passkeys/:id/revoke', (c) => {
    revokePasskey(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  });
