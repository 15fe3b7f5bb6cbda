import type { Context } from 'hono';
import type { Input } from '../base/http/input';
import { senderOf } from '../base/http/sender';
import type { ApiEnv } from '../context';
import { findBrowser } from './knownBrowsers';
import { needStepUp } from './passkeyTokens';
import { needSecondCode } from './secondFactor';
import { confirmDevice } from './trust';

/** Who takes a passkey away, or adds a proof of their own, could then do all that passkeys guard. So where
 * there is one, a session alone is not enough: it takes any passkey of the account, a code of its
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
