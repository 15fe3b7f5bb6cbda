import type { Context } from 'hono';
import type { Input } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { senderOf } from '../base/http/sender';
import type { ApiEnv } from '../context';
import { hasAuthenticator } from './authenticator';
import { findBrowser } from './knownBrowsers';
import { validPasskeys } from './passkeys';
import { needStepUp } from './passkeyTokens';
import { needSecondCode } from './secondFactor';
import { confirmDevice } from './trust';

/** Who takes a proof away, or adds one of their own, could then do all that proofs guard. So where the
 * account has any, a session alone is not enough: it takes one of its passkeys, a code of its
 * authenticator, or the engine's computer. */
export function needOwnerProof(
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
      throw new Refusal(403, 'app_code_needed', text);
    }
    const grant = input.optionalRecord('stepUpGrant')?.fields;
    const [token, digest] = [String(grant?.token), String(grant?.digest)];
    needStepUp(c, action, context, { token, digest });
    return;
  }
  const browser = findBrowser(w, c, w.accountId);
  const check = () => needSecondCode(w, w.accountId, code, browser);
  w.tries.from(browser ?? senderOf(c), check);
  confirmDevice(w, caller.sessionId);
}
