/*
 * Signs a person in with a six-digit code sent by e-mail. `sendSignInCode` keeps the code in a map
 * in memory, which `signInByCode` reads, so a code does not survive a restart of the engine.
 */
import { randomInt } from 'node:crypto';
import type { Engine } from '../context';
import { Refusal } from '../http/refusal';
import { accountOfEmail } from './accounts';
import { ALL_SCOPES, openSession } from './sessions';

interface PendingCode {
  code: string;
  expiresAt: number;
  triesLeft: number;
}

const LIFETIME = 10 * 60_000;
const pending = new Map<string, PendingCode>();

export function sendSignInCode(engine: Engine, email: string): void {
  // The upper bound is excluded, so the number has at most six digits. Zeros fill it up: 42
  // becomes "000042".
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  // A new code replaces the earlier one for this address and brings five new tries.
  pending.set(email, { code, expiresAt: engine.clock.now() + LIFETIME, triesLeft: 5 });
  engine.mailbox.send({
    to: email,
    subject: `${code} is your code`,
    text: `Sign-in code: ${code}`,
  });
}

export function signInByCode(engine: Engine, email: string, code: string, agent: string) {
  const waiting = pending.get(email);
  // After five wrong codes, even the right one is refused as expired.
  if (!waiting || waiting.expiresAt < engine.clock.now() || waiting.triesLeft === 0) {
    throw new Refusal(401, 'email_code_expired', 'This code has expired. Ask for a new one.');
  }
  if (waiting.code !== code) {
    waiting.triesLeft -= 1;
    throw new Refusal(401, 'email_code_wrong', 'This code is not valid.');
  }
  // Removed before the session opens, so a code works once.
  pending.delete(email);
  const accountId = accountOfEmail(engine, email);
  return openSession(engine, { accountId, label: email, scopes: ALL_SCOPES, agent });
}
