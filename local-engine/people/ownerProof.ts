import type { Context } from 'hono';
import { ApiError } from '../base/http/apiError';
import type { Input } from '../base/http/input';
import { remoteAddressOf } from '../base/http/remoteAddress';
import type { ApiEnv } from '../context';
import { hasAuthenticator } from './authenticator';
import { confirmDevice } from './confirmedDevices';
import { findKnownBrowser } from './knownBrowsers';
import { validPasskeys } from './passkeys';
import { requireStepUp } from './passkeyTokens';
import { requireSecondFactor } from './secondFactor';

/**
 * Removing a passkey or an authenticator, or adding one, gives control over everything that they
 * protect. If the account has any, a session is not enough: the request needs one of its
 * passkeys, a code of its authenticator, or must come from the engine's computer.
 */
export function requireOwnerProof(
  c: Context<ApiEnv>,
  input: Input,
  action: string,
  context: object = {},
): void {
  const { workspace: w, caller } = c.var;
  if (caller.sessionId === null) return;
  const code = input.optionalText('code', { max: 40 });
  if (code === undefined) {
    if (validPasskeys(w).length === 0 && hasAuthenticator(w, w.accountId)) {
      const text = 'Confirm this with a code of your authenticator app.';
      throw new ApiError(403, 'app_code_needed', text);
    }
    const grant = input.optionalRecord('stepUpGrant')?.fields;
    const [token, digest] = [String(grant?.token), String(grant?.digest)];
    requireStepUp(c, action, context, { token, digest });
    return;
  }
  const browser = findKnownBrowser(w, c, w.accountId);
  const check = () => requireSecondFactor(w, w.accountId, code, browser);
  w.rateLimiter.attempt(browser ?? remoteAddressOf(c), check);
  confirmDevice(w, caller.sessionId);
}
