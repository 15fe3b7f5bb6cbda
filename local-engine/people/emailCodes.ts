import { randomInt } from 'node:crypto';
import { Refusal } from '../base/http/refusal';
import { newId } from '../base/ids';
import { phrase } from '../base/words/language';
import type { Engine, Workspace } from '../context';
import { LOOPBACK_ACCOUNT } from './sessions';

interface PendingCode {
  id: string;
  email: string;
  code: string;
  expiresAt: number;
  triesLeft: number;
  /** Who waits for it at a sign-in, while the owner of the engine has to pass it on. */
  asker: string | undefined;
}

const LIFETIME = 10 * 60_000;
/** Of each engine by what they open. They are gone with it. */
const codes = new WeakMap<Engine['db'], Map<string, PendingCode>>();

function pendingIn({ db }: Pick<Engine, 'db'>): Map<string, PendingCode> {
  const known = codes.get(db) ?? new Map<string, PendingCode>();
  codes.set(db, known);
  return known;
}

const tellOwner = ({ events }: Pick<Engine, 'events'>): void =>
  events.publish(LOOPBACK_ACCOUNT, { kind: 'codesToPassOn' });

/** Mails a code that opens what `key` stands for, and says until when. `asker` is who may sign in with
 * it: without a mail server the owner passes it on. */
export async function giveCode(
  engine: Workspace,
  key: string,
  email: string,
  asker?: string,
): Promise<number> {
  const now = engine.clock.now();
  const pending = pendingIn(engine);
  for (const [old, { expiresAt }] of pending) if (expiresAt < now) pending.delete(old);
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const expiresAt = now + LIFETIME;
  const isPassedOn = asker !== undefined && !engine.postbox.sendsMail;
  if (isPassedOn) {
    // Whoever asks again waits for the newest.
    for (const old of pending.values()) {
      if (old.email === email && old.asker === asker) old.asker = undefined;
    }
  }
  const waiting = { id: newId(), email, code, expiresAt, triesLeft: 5 };
  pending.set(key, { ...waiting, asker: isPassedOn ? asker : undefined });
  if (isPassedOn) {
    tellOwner(engine);
    setTimeout(() => tellOwner(engine), LIFETIME + 1000).unref();
  }
  await engine.postbox.send({
    to: email,
    subject: phrase(engine, '{code} is your code', { code }),
    text: phrase(
      engine,
      'Sign-in code: {code}\nIt works for ten minutes. If you did not ask for it, ignore this letter.',
      { code },
    ),
  });
  return expiresAt;
}

/** What no letter carries to whoever signs in. For the owner's eyes alone. */
export const listCodesToPassOn = ({ clock, db }: Pick<Engine, 'clock' | 'db'>) =>
  [...pendingIn({ db }).values()]
    .filter(
      ({ asker, expiresAt, triesLeft }) =>
        asker !== undefined && expiresAt >= clock.now() && triesLeft > 0,
    )
    .map(({ id, email, code }) => ({ id, email, code }));

/** Accepts a code once. What is typed in a browser that the account knows counts for that browser
 * alone, so that strangers keep nobody out. */
export function takeCode(engine: Engine, key: string, code: string, browser = ''): void {
  const pending = pendingIn(engine);
  const waiting = pending.get(key);
  if (!waiting || waiting.expiresAt < engine.clock.now() || waiting.triesLeft === 0) {
    throw new Refusal(401, 'email_code_expired', 'This code has expired. Ask for a new one.');
  }
  const typedBy = `${waiting.email} ${browser}`;
  engine.tries.needLeft('address', typedBy);
  const isRight = waiting.code === code;
  if (isRight) pending.delete(key);
  else waiting.triesLeft -= 1;
  if (waiting.asker !== undefined && (isRight || waiting.triesLeft === 0)) tellOwner(engine);
  if (isRight) return;
  engine.tries.note('address', typedBy);
  throw new Refusal(401, 'email_code_wrong', 'This code is not valid.');
}
