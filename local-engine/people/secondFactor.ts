import { ApiError } from '../base/http/apiError';
import { newToken } from '../base/ids';
import type { Engine } from '../context';
import { acceptsSecondFactor, hasAuthenticator } from './authenticator';
import { type NewSession, type OpenedSession, openSession } from './sessions';

/** A sign-in that has passed its first factor. */
interface PendingSignIn {
  session: NewSession;
  expiresAt: number;
}

/** The page sends this back together with the code of the authenticator app. */
export interface SecondFactorChallenge {
  challengeId: string;
}

const LIFETIME = 10 * 60_000;
const pendingSignIns = new Map<string, PendingSignIn>();

/**
 * Opens a session after a mailed code, or first asks for a code if the account has an
 * authenticator app.
 */
export function startSecondFactor(
  engine: Engine,
  session: NewSession,
): OpenedSession | SecondFactorChallenge {
  if (!hasAuthenticator(engine, session.accountId)) return openSession(engine, session);
  const now = engine.clock.now();
  for (const [old, { expiresAt }] of pendingSignIns)
    if (expiresAt < now) pendingSignIns.delete(old);
  const challengeId = newToken();
  pendingSignIns.set(challengeId, { session, expiresAt: now + LIFETIME });
  return { challengeId };
}

interface SecondFactorAnswer extends SecondFactorChallenge {
  code: string;
  sender: string;
  /** Returns the browser if the account has used it before. */
  findBrowser(accountId: string): string | undefined;
}

export function finishSecondFactor(
  engine: Engine,
  { challengeId, code, sender, findBrowser }: SecondFactorAnswer,
): OpenedSession {
  const found = pendingSignIns.get(challengeId);
  if (!found || found.expiresAt < engine.clock.now()) {
    throw new ApiError(401, 'second_factor_expired', 'This took too long. Sign in again.');
  }
  const { accountId } = found.session;
  const browser = findBrowser(accountId);
  engine.rateLimiter.attempt(browser ?? sender, () =>
    requireSecondFactor(engine, accountId, code, browser),
  );
  pendingSignIns.delete(challengeId);
  return openSession(engine, { ...found.session, isTrusted: true });
}

/** As with mailed codes, wrong codes from a known browser are counted separately. */
export function requireSecondFactor(
  engine: Engine,
  accountId: string,
  code: string,
  browser = '',
): void {
  const limitKey = `${accountId} ${browser}`;
  engine.rateLimiter.requireBelowLimit('address', limitKey);
  if (acceptsSecondFactor(engine, accountId, code)) return;
  engine.rateLimiter.countAttempt('address', limitKey);
  throw new ApiError(401, 'invalid_totp_code', 'This code does not match.');
}
