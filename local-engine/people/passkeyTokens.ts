import type { Context } from 'hono';
import { ApiError } from '../base/http/apiError';
import { hashOf, newToken } from '../base/ids';
import type { ApiEnv, Workspace } from '../context';
import { passkeySiteOf } from './passkeySite';
import { validPasskeys } from './passkeys';

interface IssuedToken {
  accountId: string;
  purpose: string;
  expiresAt: number;
}

const LIFETIME = 2 * 60_000;
const issuedTokens = new Map<string, IssuedToken>();

/** Issues a random token that this account can use once, for a short time and for one purpose. */
export function issueToken(w: Workspace, purpose: string): string {
  const now = w.clock.now();
  for (const [old, { expiresAt }] of issuedTokens) if (expiresAt < now) issuedTokens.delete(old);
  const token = newToken();
  issuedTokens.set(token, { accountId: w.accountId, purpose, expiresAt: now + LIFETIME });
  return token;
}

/** Returns whether the token was valid. It is invalid afterwards in any case. */
export function consumeToken(w: Workspace, token: string, purpose: string): boolean {
  const found = issuedTokens.get(token);
  issuedTokens.delete(token);
  return (
    found?.accountId === w.accountId &&
    found.purpose === purpose &&
    found.expiresAt >= w.clock.now()
  );
}

/** The purpose of a token that begins the registration of a passkey. */
export const REGISTRATION = 'register';

/**
 * Ends all registrations of passkeys that have begun. Call it when the account gets a passkey or an
 * authenticator: from then on a registration needs a proof, which the earlier ones did not give.
 */
export function cancelRegistrations({ accountId }: Pick<Workspace, 'accountId'>): void {
  for (const [token, issued] of issuedTokens)
    if (issued.accountId === accountId && issued.purpose === REGISTRATION)
      issuedTokens.delete(token);
}

/** Issues a token for a confirmed action. It allows only the call with the same digest. */
export const issueStepUpToken = (w: Workspace, digest: string): string =>
  issueToken(w, `step-up ${digest}`);

const grantOf = (c: Context<ApiEnv>) => ({
  token: c.req.header('x-tolva-step-up-token') ?? '',
  digest: c.req.header('x-tolva-step-up-digest') ?? '',
});

/** At the engine's computer, passkeys for other sites must not lock the owner out. */
function hasNoUsablePasskey(c: Context<ApiEnv>): boolean {
  const { workspace: w, caller } = c.var;
  const passkeys = validPasskeys(w);
  const { rpId } = passkeySiteOf(c.req.header('host') ?? '');
  const isAnyHere = passkeys.some((passkey) => passkey.rpId === rpId);
  return passkeys.length === 0 || (caller.sessionId === null && !isAnyHere);
}

/**
 * Throws unless the owner has just confirmed this action with a passkey. An account without
 * passkeys needs no confirmation.
 */
export function requireStepUp(
  c: Context<ApiEnv>,
  action: string,
  context: object,
  grant = grantOf(c),
): void {
  if (hasNoUsablePasskey(c)) return;
  const digest = hashOf(JSON.stringify({ action, context }));
  const { workspace: w } = c.var;
  if (grant.digest === digest && consumeToken(w, grant.token, `step-up ${digest}`)) return;
  throw new ApiError(403, 'step_up_needed', 'Confirm this with your passkey first.');
}
