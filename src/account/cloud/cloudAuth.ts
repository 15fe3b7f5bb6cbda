import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { csrfHeader } from '../../engine/client/requestCore';
import { asRecord, type RawRecord } from '../../engine/records/coerce';
import { pendingChallenge } from '../security/secondFactor';

/** The API calls for the sign-in with an e-mail address and an optional invite. */

const TIMEOUT_MS = 15_000;
export const CLOUD_INVITE_CODE_RE = /^TOLVA-[A-Z0-9-]{8,64}$/;
export const CLOUD_INVITE_INPUT_MAX = 70;
const CHALLENGE_ID = /^[A-Za-z0-9_-]{4,128}$/;

export class CloudAuthError566 extends Error {
  override readonly name = 'CloudAuthError566';

  constructor(
    readonly code: string,
    /** Undefined if no request was sent or no response arrived. */
    readonly status?: number,
  ) {
    super(status === undefined ? code : `HTTP ${status}`);
  }
}

export const normalizeCloudInvite = (text: string): string => text.trim().toUpperCase();
export const isCloudInviteCode = (text: string): boolean => CLOUD_INVITE_CODE_RE.test(text.trim());

export function isValidCloudEmail(text: string): boolean {
  const email = text.trim();
  return email.length <= 254 && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email);
}

/** Maps the engine's error codes to those that have a text in the client. */
const errorCodeAliases: Record<string, string> = {
  invite_code_revoked: 'invite_code_invalid',
  invite_code_expired: 'invite_code_invalid',
  invalid_invite_code: 'invite_code_invalid',
  invite_code_already_redeemed: 'invite_already_redeemed',
  invalid_otp_code: 'code_wrong',
  invalid_or_expired_otp: 'code_wrong',
};
const errorCodesByStatus: Record<number, string> = {
  401: 'code_wrong',
  403: 'invite_code_required',
  429: 'too_many',
};

export function cloudAuthErrorFrom(status: number, body: RawRecord, fallback: string) {
  const receivedCode = [body.code, body.error].find((code) => typeof code === 'string') || '';
  const code = Object.hasOwn(errorCodeAliases, receivedCode)
    ? errorCodeAliases[receivedCode]
    : receivedCode;
  return new CloudAuthError566(code || (errorCodesByStatus[status] ?? fallback), status);
}

/**
 * Whether the engine offers sign-in by e-mail, and whether its codes only appear in its log. The
 * timeout is short because a page waits for the response.
 */
export async function getEmailSignInStatus(): Promise<{ isOffered: boolean; isInLog: boolean }> {
  const { body } = await fetchEngineJson('/api/cloud-auth/email', {}, 3000);
  const { isOffered, sentBy } = asRecord(body);
  return { isOffered: isOffered === true, isInLog: sentBy === 'log' };
}

async function post(call: string, payload: object, fallback: string) {
  const init = { ...jsonInit('POST', payload), headers: csrfHeader, redirect: 'error' } as const;
  const answer = await fetchEngineJson(`/api/cloud-auth/${call}`, init, TIMEOUT_MS);
  const { ok, status } = answer;
  if (status === 0 || status === 408) throw new CloudAuthError566('network');
  const body = asRecord(answer.body);
  if (!ok) throw cloudAuthErrorFrom(status, body, fallback);
  return { status, body };
}

export interface CloudChallenge {
  challengeId: string;
  /** No mail was sent: the code is only in the engine's log. */
  isInLog: boolean;
}

export async function startCloudEmailSignIn(email: string, invite = ''): Promise<CloudChallenge> {
  const inviteCode = normalizeCloudInvite(invite);
  if (inviteCode && !isCloudInviteCode(inviteCode)) throw new CloudAuthError566('invite_format');
  if (!isValidCloudEmail(email)) throw new CloudAuthError566('invalid_email');
  const payload = { email: email.trim(), ...(inviteCode && { inviteCode }) };
  const { status, body } = await post('email/start', payload, 'start_failed');
  const challengeId = typeof body.challengeId === 'string' ? body.challengeId.trim() : '';
  if (!CHALLENGE_ID.test(challengeId)) throw new CloudAuthError566('start_failed', status);
  return { challengeId, isInLog: body.sentBy === 'log' };
}

/**
 * Verifies the code from the mail, which works only once. Resolves to the challenge for the
 * authenticator app if the account has one, else null.
 */
export async function verifyCloudEmailCode(
  challenge: string,
  email: string,
  typed: string,
): Promise<string | null> {
  const [challengeId, code] = [challenge.trim(), typed.trim()];
  if (!/^\d{6}$/.test(code)) throw new CloudAuthError566('invalid_code');
  if (!CHALLENGE_ID.test(challengeId)) throw new CloudAuthError566('challenge_missing');
  const payload = { challengeId, email: email.trim(), code };
  const { body } = await post('email/verify', payload, 'verify_failed');
  return pendingChallenge(body);
}

export interface CloudAuthSession {
  authenticated: boolean;
  inviteEntitled: boolean;
  inviteRevoked: boolean;
}

/** Returns null if the session could not be loaded. That says nothing about the account. */
export async function getCloudAuthSession(): Promise<CloudAuthSession | null> {
  const { ok, body } = await fetchEngineJson('/api/cloud-auth/session', { redirect: 'error' });
  if (!ok) return null;
  const record = asRecord(body);
  return {
    authenticated: record.authenticated === true,
    inviteEntitled: record.inviteEntitled === true,
    inviteRevoked: record.inviteRevoked === true,
  };
}

export async function redeemCloudInvite(invite: string): Promise<void> {
  if (!isCloudInviteCode(normalizeCloudInvite(invite))) {
    throw new CloudAuthError566('invite_format');
  }
  try {
    await post('invite/redeem', { inviteCode: normalizeCloudInvite(invite) }, 'redeem_failed');
  } catch (error) {
    const isUsed = error instanceof CloudAuthError566 && error.status === 409;
    throw isUsed ? new CloudAuthError566('invite_already_redeemed', 409) : error;
  }
}

/**
 * Gives a user with a verified address access to the cloud, with an invite if one is required. It
 * can be retried: an invite whose response was lost shows up in the session.
 */
export async function ensureCloudAccess(invite: string): Promise<void> {
  const session = (await getCloudAuthSession()) ?? (await getCloudAuthSession());
  if (!session) throw new CloudAuthError566('network');
  if (session.inviteRevoked) throw new CloudAuthError566('invite_revoked', 403);
  if (session.authenticated && session.inviteEntitled) return;
  if (!invite.trim()) throw new CloudAuthError566('invite_code_required', 403);
  await redeemCloudInvite(invite);
}
