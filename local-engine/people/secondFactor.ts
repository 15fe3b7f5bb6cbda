import { Refusal } from '../base/http/refusal';
import { newToken } from '../base/ids';
import type { Engine } from '../context';
import { acceptsSecondCode, hasAuthenticator } from './authenticator';
import { type NewSession, type OpenedSession, openSession } from './sessions';

/** Somebody who has shown the first half of a sign-in. */
interface Waiting {
  session: NewSession;
  expiresAt: number;
}

/** What a page brings back with the code of the authenticator app. */
export interface HalfSignedIn {
  challengeId: string;
}

const LIFETIME = 10 * 60_000;
const waiting = new Map<string, Waiting>();

/** Lets in who has read a mailed code, or asks for the code of the account's app first. */
export function openAfterSecondFactor(
  engine: Engine,
  session: NewSession,
): OpenedSession | HalfSignedIn {
  if (!hasAuthenticator(engine, session.accountId)) return openSession(engine, session);
  const now = engine.clock.now();
  for (const [old, { expiresAt }] of waiting) if (expiresAt < now) waiting.delete(old);
  const challengeId = newToken();
  waiting.set(challengeId, { session, expiresAt: now + LIFETIME });
  return { challengeId };
}

interface SecondCode extends HalfSignedIn {
  code: string;
  sender: string;
  /** The browser, if that account has used it before. */
  findBrowser(accountId: string): string | undefined;
}

export function finishSignIn(
  engine: Engine,
  { challengeId, code, sender, findBrowser }: SecondCode,
): OpenedSession {
  const found = waiting.get(challengeId);
  if (!found || found.expiresAt < engine.clock.now()) {
    throw new Refusal(401, 'second_factor_expired', 'This took too long. Sign in again.');
  }
  const { accountId } = found.session;
  const browser = findBrowser(accountId);
  engine.tries.from(browser ?? sender, () => needSecondCode(engine, accountId, code, browser));
  waiting.delete(challengeId);
  return openSession(engine, { ...found.session, isTrusted: true });
}

/** As with mailed codes, a browser that the account knows is counted apart. */
export function needSecondCode(
  engine: Engine,
  accountId: string,
  code: string,
  browser = '',
): void {
  const typedBy = `${accountId} ${browser}`;
  engine.tries.needLeft('address', typedBy);
  if (acceptsSecondCode(engine, accountId, code)) return;
  engine.tries.note('address', typedBy);
  throw new Refusal(401, 'invalid_totp_code', 'This code does not match.');
}
