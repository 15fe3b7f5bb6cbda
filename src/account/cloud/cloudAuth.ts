import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { csrfHeader } from '../../engine/client/requestCore';
import { asRecord, type RawRecord } from '../../engine/records/coerce';
import { pendingChallenge } from '../security/secondFactor';

/** The calls by which somebody signs in with an e-mail address, and with an invite where one is due. */

const TIMEOUT_MS = 15_000;
export const CLOUD_INVITE_CODE_RE = /^TOLVA-[A-Z0-9-]{8,64}$/;
export const CLOUD_INVITE_INPUT_MAX = 70;
const CHALLENGE_ID = /^[A-Za-z0-9_-]{4,128}$/;

export class CloudAuthError566 extends Error {
  override readonly name = 'CloudAuthError566';

  constructor(
    readonly code: string,
    /** Absent when nothing was sent or no answer arrived. */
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

/** What the engine says, in the names that the page knows. */
const serverCodes: Record<string, string> = {
  invite_code_revoked: 'invite_code_invalid',
  invite_code_expired: 'invite_code_invalid',
  invalid_invite_code: 'invite_code_invalid',
  invite_code_already_redeemed: 'invite_already_redeemed',
  invalid_otp_code: 'code_wrong',
  invalid_or_expired_otp: 'code_wrong',
};
const statusCodes: Record<number, string> = {
  401: 'code_wrong',
  403: 'invite_code_required',
  429: 'too_many',
};

export function cloudAuthErrorFrom(status: number, body: RawRecord, fallback: string) {
  const told = [body.code, body.error].find((code) => typeof code === 'string') || '';
  const code = Object.hasOwn(serverCodes, told) ? serverCodes[told] : told;
  return new CloudAuthError566(code || (statusCodes[status] ?? fallback), status);
}

/** Whether people come in here by e-mail, and whether their codes only stand in the engine's log.
 * A page waits for it, so it is not asked for long. */
export async function askEmailSignIn(): Promise<{ isOffered: boolean; isInLog: boolean }> {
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
  /** No letter was sent: the code stands in the log of the engine. */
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

/** Resolves to what the code of an authenticator app has to answer, if one is still due. The code is
 * spent by then. */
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

/** Null when it could not be read, which says nothing about the account. */
export async function getCloudAuthSession(): Promise<CloudAuthSession | null> {
  const { ok, body } = await fetchEngineJson('/api/cloud-auth/session', { redirect: 'error' });
  if (!ok) return null;
  const told = asRecord(body);
  return {
    authenticated: told.authenticated === true,
    inviteEntitled: told.inviteEntitled === true,
    inviteRevoked: told.inviteRevoked === true,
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
 * Lets in whoever has proved to read the address. It may be called again after a failure: the
 * one-time code is spent, and an invite whose answer was lost has done its work.
 */
export async function enterCloud(invite: string): Promise<void> {
  const session = (await getCloudAuthSession()) ?? (await getCloudAuthSession());
  if (!session) throw new CloudAuthError566('network');
  if (session.inviteRevoked) throw new CloudAuthError566('invite_revoked', 403);
  if (session.authenticated && session.inviteEntitled) return;
  if (!invite.trim()) throw new CloudAuthError566('invite_code_required', 403);
  await redeemCloudInvite(invite);
}
