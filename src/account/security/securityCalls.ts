import type { RequestCore } from '../../engine/client/core';
import { asSentText, collect, nonEmptyText } from '../../engine/records/coerce';
import { askPasskeys, PasskeyError496, passkeyFailureCode } from '../passkeys/askPasskeys';
import { confirmWithPasskey } from '../passkeys/confirmWithPasskey';
import { stepUpActionDigest } from '../passkeys/stepUp';

type Client = Pick<RequestCore, 'send590'>;

/** Takes a passkey away. Away from the engine's computer it takes a code of the authenticator app, or
 * any passkey of the account. */
export async function revokePasskey(client: Client, id: string, code = ''): Promise<void> {
  const path = `/${encodeURIComponent(id)}/revoke`;
  try {
    await askPasskeys(client, path, code ? { code } : {});
  } catch (failure) {
    if (passkeyFailureCode(failure) !== 'step_up_needed') throw failure;
    const action = 'revoke_passkey';
    const digest = stepUpActionDigest(action, { passkeyId: id });
    const { stepUpToken: token } = await confirmWithPasskey(client, action, digest);
    await askPasskeys(client, path, { stepUpGrant: { token, digest } });
  }
}

/** Gives the link that an authenticator app reads. It holds the secret, so nothing keeps it. */
export async function setupTotp(client: Client): Promise<string> {
  const answer = await askPasskeys(client, '/totp/setup', {});
  const uri = asSentText(answer.otpauthUri ?? answer.otpauth_uri);
  if (uri.startsWith('otpauth://totp/')) return uri;
  throw new PasskeyError496('Invalid TOTP setup response', 'totp_setup_invalid');
}

/** Gives the codes for the day when the app is lost. */
export async function verifyTotp(client: Client, code: string): Promise<string[]> {
  return collect((await askPasskeys(client, '/totp/verify', { code })).backupCodes, nonEmptyText);
}

export const disableTotp = (client: Client) => askPasskeys(client, '/totp/disable', {});
