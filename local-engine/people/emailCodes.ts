import { randomInt } from 'node:crypto';
import { Refusal } from '../base/http/refusal';
import type { Engine } from '../context';

interface PendingCode {
  email: string;
  code: string;
  expiresAt: number;
  triesLeft: number;
}

const LIFETIME = 10 * 60_000;
const pending = new Map<string, PendingCode>();

/** Mails a code that opens what `key` stands for, and says until when. */
export async function giveCode(engine: Engine, key: string, email: string): Promise<number> {
  const now = engine.clock.now();
  for (const [old, { expiresAt }] of pending) if (expiresAt < now) pending.delete(old);
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const expiresAt = now + LIFETIME;
  pending.set(key, { email, code, expiresAt, triesLeft: 5 });
  await engine.postbox.send({
    to: email,
    subject: `${code} is your code`,
    text: `Sign-in code: ${code}\nIt works for ten minutes. If you did not ask for it, ignore this letter.`,
  });
  return expiresAt;
}

/** Accepts a code once. What is typed in a browser that the account knows counts for that browser
 * alone, so that strangers keep nobody out. */
export function takeCode(engine: Engine, key: string, code: string, browser = ''): void {
  const waiting = pending.get(key);
  if (!waiting || waiting.expiresAt < engine.clock.now() || waiting.triesLeft === 0) {
    throw new Refusal(401, 'email_code_expired', 'This code has expired. Ask for a new one.');
  }
  const typedBy = `${waiting.email} ${browser}`;
  engine.tries.needLeft('address', typedBy);
  if (waiting.code !== code) {
    waiting.triesLeft -= 1;
    engine.tries.note('address', typedBy);
    throw new Refusal(401, 'email_code_wrong', 'This code is not valid.');
  }
  pending.delete(key);
}
