/*
 * Signs a person in with a passkey alone, without a user name. The first step issues a one-time
 * challenge to the anonymous workspace and returns options that name no passkeys. The second finds
 * the account by the credential id in the response, has the response checked, and opens a trusted
 * session. Both steps need an anonymous workspace of the same account, or the challenge is
 * refused.
 */
import { jsonFieldSql } from '../base/database/jsonFieldSql';
import { ApiError } from '../base/http/apiError';
import { type Workspace, workspaceOf } from '../context';
import { createPasskeyOptions, finishPasskeyCheck } from './passkeyChecks';
import type { PasskeySite } from './passkeySite';
import { issueToken } from './passkeyTokens';
import { ALL_SCOPES, type OpenedSession, openSession } from './sessions';

const PURPOSE = 'sign in';

/**
 * Starts a sign-in for any passkey of the site. The response lists no passkeys, because a
 * stranger could read them.
 */
export async function startPasskeySignIn(anonymous: Workspace, { rpId }: PasskeySite) {
  const isAnyHere = anonymous.db.first(
    `SELECT 1 FROM passkeys WHERE revokedAt IS NULL AND ${jsonFieldSql('record', '$.rpId')} = ?`,
    rpId,
  );
  if (!isAnyHere) throw new ApiError(409, 'no_passkeys', `There is no passkey for ${rpId}.`);
  const challengeId = issueToken(anonymous, PURPOSE);
  return { challengeId, options: await createPasskeyOptions(rpId, challengeId) };
}

interface SignInAnswer {
  challengeId: string;
  response: { id?: unknown };
  agent: string;
}

export async function signInByPasskey(
  anonymous: Workspace,
  place: PasskeySite,
  { agent, ...answer }: SignInAnswer,
): Promise<OpenedSession> {
  const owner = anonymous.db.first<{ accountId: string }>(
    'SELECT accountId FROM passkeys WHERE id = ? AND revokedAt IS NULL',
    String(answer.response.id),
  );
  if (!owner) throw new ApiError(403, 'unknown_credential', 'This passkey is not known here.');
  const { accountId } = owner;
  const confirmation = { ...answer, purpose: PURPOSE };
  // The passkey is looked up in its owner's account, but the challenge belongs to the anonymous
  // workspace, so that one is passed as the requester. A failed check throws before a session is
  // opened.
  await finishPasskeyCheck(workspaceOf(anonymous, accountId), place, confirmation, anonymous);
  return openSession(anonymous, { accountId, scopes: ALL_SCOPES, agent, isTrusted: true });
}
