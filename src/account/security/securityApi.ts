import type { RequestCore } from '../../engine/client/requestCore';
import { asSentText, collect, nonEmptyText } from '../../engine/records/coerce';
import { callPasskeyApi, PasskeyError496 } from '../passkeys/callPasskeyApi';
import { callWithStepUp } from '../passkeys/callWithStepUp';

type Client = Pick<RequestCore, 'send590'>;

export const revokePasskey = (client: Client, id: string, code?: string) =>
  callWithStepUp(client, `/${encodeURIComponent(id)}/revoke`, {
    action: 'revoke_passkey',
    context: { passkeyId: id },
    code,
  });

/**
 * Returns the setup link for an authenticator app. It contains the secret, so it must not be
 * stored.
 */
export async function setupTotp(client: Client): Promise<string> {
  const { answer } = await callWithStepUp(client, '/totp/setup', {
    action: 'connect_authenticator',
  });
  const uri = asSentText(answer.otpauthUri ?? answer.otpauth_uri);
  if (uri.startsWith('otpauth://totp/')) return uri;
  throw new PasskeyError496('Invalid TOTP setup response', 'totp_setup_invalid');
}

/** Returns the backup codes for a lost authenticator app. */
export async function verifyTotp(client: Client, code: string): Promise<string[]> {
  return collect(
    (await callPasskeyApi(client, '/totp/verify', { code })).backupCodes,
    nonEmptyText,
  );
}

export const disableTotp = (client: Client, code?: string) =>
  callWithStepUp(client, '/totp/disable', { action: 'disconnect_authenticator', code });
