import type { RequestCore } from '../../engine/client/requestCore';
import { asSentText, collect, nonEmptyText } from '../../engine/records/coerce';
import { askPasskeys, PasskeyError496 } from '../passkeys/askPasskeys';
import { askWithProof } from '../passkeys/askWithProof';

type Client = Pick<RequestCore, 'send590'>;

export const revokePasskey = (client: Client, id: string, code?: string) =>
  askWithProof(client, `/${encodeURIComponent(id)}/revoke`, {
    action: 'revoke_passkey',
    context: { passkeyId: id },
    code,
  });

/** Gives the link that an authenticator app reads. It holds the secret, so nothing keeps it. */
export async function setupTotp(client: Client): Promise<string> {
  const { answer } = await askWithProof(client, '/totp/setup', { action: 'connect_authenticator' });
  const uri = asSentText(answer.otpauthUri ?? answer.otpauth_uri);
  if (uri.startsWith('otpauth://totp/')) return uri;
  throw new PasskeyError496('Invalid TOTP setup response', 'totp_setup_invalid');
}

/** Gives the codes for the day when the app is lost. */
export async function verifyTotp(client: Client, code: string): Promise<string[]> {
  return collect((await askPasskeys(client, '/totp/verify', { code })).backupCodes, nonEmptyText);
}

export const disableTotp = (client: Client, code?: string) =>
  askWithProof(client, '/totp/disable', { action: 'disconnect_authenticator', code });
