import { readField } from '../base/database/readField';
import { Refusal } from '../base/http/refusal';
import { type Workspace, workspaceOf } from '../context';
import { checkPasskey, requestOptions } from './passkeyChecks';
import type { Place } from './passkeyPlace';
import { giveToken } from './passkeyTokens';
import { ALL_SCOPES, type OpenedSession, openSession } from './sessions';

const PURPOSE = 'sign in';

/** Asks whoever sits at the browser. It names no passkeys, so that a stranger learns none. */
export async function askWhoSignsIn(nobody: Workspace, { rpId }: Place) {
  const isAnyHere = nobody.db.first(
    `SELECT 1 FROM passkeys WHERE revokedAt IS NULL AND ${readField('record', '$.rpId')} = ?`,
    rpId,
  );
  if (!isAnyHere) throw new Refusal(409, 'no_passkeys', `There is no passkey for ${rpId}.`);
  const challengeId = giveToken(nobody, PURPOSE);
  return { challengeId, options: await requestOptions(rpId, challengeId) };
}

interface SignInAnswer {
  challengeId: string;
  response: { id?: unknown };
  agent: string;
}

export async function signInByPasskey(
  nobody: Workspace,
  place: Place,
  { agent, ...answer }: SignInAnswer,
): Promise<OpenedSession> {
  const owner = nobody.db.first<{ accountId: string }>(
    'SELECT accountId FROM passkeys WHERE id = ? AND revokedAt IS NULL',
    String(answer.response.id),
  );
  if (!owner) throw new Refusal(403, 'unknown_credential', 'This passkey is not known here.');
  const { accountId } = owner;
  const confirmation = { ...answer, purpose: PURPOSE };
  await checkPasskey(workspaceOf(nobody, accountId), place, confirmation, nobody);
  return openSession(nobody, { accountId, scopes: ALL_SCOPES, agent, isTrusted: true });
}
