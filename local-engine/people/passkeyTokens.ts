import type { Context } from 'hono';
import { Refusal } from '../base/http/refusal';
import { hashOf, newToken } from '../base/ids';
import type { ApiEnv, Workspace } from '../context';
import { placeOf } from './passkeyPlace';
import { validPasskeys } from './passkeys';

interface Given {
  accountId: string;
  purpose: string;
  expiresAt: number;
}

const LIFETIME = 2 * 60_000;
const given = new Map<string, Given>();

/** A random text that this account may bring back once and soon, for this purpose alone. */
export function giveToken(w: Workspace, purpose: string): string {
  const now = w.clock.now();
  for (const [old, { expiresAt }] of given) if (expiresAt < now) given.delete(old);
  const token = newToken();
  given.set(token, { accountId: w.accountId, purpose, expiresAt: now + LIFETIME });
  return token;
}

/** Whether the token is good; whatever the answer, it never is again. */
export function takeToken(w: Workspace, token: string, purpose: string): boolean {
  const found = given.get(token);
  given.delete(token);
  return (
    found?.accountId === w.accountId &&
    found.purpose === purpose &&
    found.expiresAt >= w.clock.now()
  );
}

/** What a confirmed action gives; it opens the call with exactly this digest. */
export const giveStepUp = (w: Workspace, digest: string): string =>
  giveToken(w, `step-up ${digest}`);

const grantOf = (c: Context<ApiEnv>) => ({
  token: c.req.header('x-tolva-step-up-token') ?? '',
  digest: c.req.header('x-tolva-step-up-digest') ?? '',
});

/** At the engine's computer its owner is not shut out by passkeys that answer only at other addresses. */
function hasNothingToConfirmWith(c: Context<ApiEnv>): boolean {
  const { workspace: w, caller } = c.var;
  const passkeys = validPasskeys(w);
  const { rpId } = placeOf(c.req.header('host') ?? '');
  const isAnyHere = passkeys.some((passkey) => passkey.rpId === rpId);
  return passkeys.length === 0 || (caller.sessionId === null && !isAnyHere);
}

/**
 * Lets a call go on only if the owner has just confirmed this very action with a passkey. An
 * account without one has nothing to confirm with.
 */
export function needStepUp(
  c: Context<ApiEnv>,
  action: string,
  context: object,
  grant = grantOf(c),
): void {
  if (hasNothingToConfirmWith(c)) return;
  const digest = hashOf(JSON.stringify({ action, context }));
  const { workspace: w } = c.var;
  if (grant.digest === digest && takeToken(w, grant.token, `step-up ${digest}`)) return;
  throw new Refusal(403, 'step_up_needed', 'Confirm this with your passkey first.');
}
