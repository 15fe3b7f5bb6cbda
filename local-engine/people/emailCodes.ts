import { randomInt } from 'node:crypto';
import { ApiError } from '../base/http/apiError';
import { newId } from '../base/ids';
import { translate } from '../base/texts/language';
import type { Engine, Workspace } from '../context';
import { LOOPBACK_ACCOUNT } from './sessions';

interface PendingCode {
  id: string;
  email: string;
  code: string;
  expiresAt: number;
  triesLeft: number;
  /**
   * The browser or IP address that asked for this code. Set only if the code could not be mailed,
   * so that the owner of the engine has to pass it on.
   */
  requester: string | undefined;
}

const LIFETIME = 10 * 60_000;
/** The pending codes of each engine, by what they unlock. They are lost when the engine stops. */
const codes = new WeakMap<Engine['db'], Map<string, PendingCode>>();

function pendingIn({ db }: Pick<Engine, 'db'>): Map<string, PendingCode> {
  const known = codes.get(db) ?? new Map<string, PendingCode>();
  codes.set(db, known);
  return known;
}

const notifyOwner = ({ events }: Pick<Engine, 'events'>): void =>
  events.publish(LOOPBACK_ACCOUNT, { kind: 'codesToPassOn' });

/**
 * Mails a code that unlocks `key`, and returns when the code expires. `requester` is set for
 * sign-ins. If the engine has no mail server, the owner sees such a code and passes it on.
 */
export async function sendCode(
  engine: Workspace,
  key: string,
  email: string,
  requester?: string,
): Promise<number> {
  const now = engine.clock.now();
  const pending = pendingIn(engine);
  for (const [old, { expiresAt }] of pending) if (expiresAt < now) pending.delete(old);
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const expiresAt = now + LIFETIME;
  const isPassedOn = requester !== undefined && !engine.mailer.sendsMail;
  if (isPassedOn) {
    // A new code replaces the earlier ones in the owner's list.
    for (const old of pending.values()) {
      if (old.email === email && old.requester === requester) old.requester = undefined;
    }
  }
  const waiting = { id: newId(), email, code, expiresAt, triesLeft: 5 };
  pending.set(key, { ...waiting, requester: isPassedOn ? requester : undefined });
  if (isPassedOn) {
    notifyOwner(engine);
    setTimeout(() => notifyOwner(engine), LIFETIME + 1000).unref();
  }
  await engine.mailer.send({
    to: email,
    subject: translate(engine, '{code} is your code', { code }),
    text: translate(
      engine,
      'Sign-in code: {code}\nIt works for ten minutes. If you did not ask for it, ignore this email.',
      { code },
    ),
  });
  return expiresAt;
}

/** Returns the sign-in codes that could not be mailed. Only the owner may see them. */
export const listCodesToPassOn = ({ clock, db }: Pick<Engine, 'clock' | 'db'>) =>
  [...pendingIn({ db }).values()]
    .filter(
      ({ requester, expiresAt, triesLeft }) =>
        requester !== undefined && expiresAt >= clock.now() && triesLeft > 0,
    )
    .map(({ id, email, code }) => ({ id, email, code }));

/**
 * Accepts a code once. Wrong codes from a browser that the account has used before are counted
 * separately, so that strangers cannot lock the account's owner out.
 */
export function consumeCode(engine: Engine, key: string, code: string, browser = ''): void {
  const pending = pendingIn(engine);
  const waiting = pending.get(key);
  if (!waiting || waiting.expiresAt < engine.clock.now() || waiting.triesLeft === 0) {
    throw new ApiError(401, 'email_code_expired', 'This code has expired. Ask for a new one.');
  }
  const limitKey = `${waiting.email} ${browser}`;
  engine.rateLimiter.requireBelowLimit('address', limitKey);
  const isRight = waiting.code === code;
  if (isRight) pending.delete(key);
  else waiting.triesLeft -= 1;
  if (waiting.requester !== undefined && (isRight || waiting.triesLeft === 0)) notifyOwner(engine);
  if (isRight) return;
  engine.rateLimiter.countAttempt('address', limitKey);
  throw new ApiError(401, 'email_code_wrong', 'This code is not valid.');
}
