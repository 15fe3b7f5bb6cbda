import type { ServerResponse } from 'node:http';
import { notFound, Refusal } from '../base/http/refusal';
import { type Engine, type Workspace, workspaceOf } from '../context';
import {
  type Caller,
  describeSession,
  endSession,
  LOOPBACK_ACCOUNT,
  listSessions,
} from './sessions';

// A device is confirmed when it is known to be its owner's: the first one of an account is, and from then
// on whatever a confirmed device with full rights, a passkey, an authenticator or the engine's computer
// speaks for. Any device with full rights may put out another, also a confirmed one. So that nobody locks
// the owner out by it, no device is confirmed because none is left. One that is not sets up no way in that
// lasts, and whatever it has let in goes with it.

export const isConfirmed = (
  { db }: Pick<Engine, 'db'>,
  { sessionId }: Pick<Caller, 'sessionId'>,
): boolean =>
  sessionId === null ||
  db.first('SELECT 1 FROM sessions WHERE id = ? AND trustedAt IS NOT NULL', sessionId) !==
    undefined;

/** Whether a device may speak for the owner. */
export const isTrusted = (engine: Pick<Engine, 'db'>, caller: Caller): boolean =>
  caller.scopes.includes('admin') && isConfirmed(engine, caller);

/** Stands before the ways in that last: passkeys, authenticators, linked accounts. */
export function needConfirmed(engine: Pick<Engine, 'db'>, caller: Caller): void {
  if (isConfirmed(engine, caller)) return;
  const text =
    'This device is new. Confirm it on one that you have used before, or sign in here with a passkey.';
  throw new Refusal(403, 'device_not_confirmed', text);
}

/** Whether an account never had a confirmed device. At the engine's computer its owner always has one. */
export function isFirstDevice({ db, settings }: Engine, accountId: string): boolean {
  if (accountId === LOOPBACK_ACCOUNT && !settings.needsSignIn) return false;
  const sql = 'SELECT 1 FROM accounts WHERE id = ? AND confirmedAt IS NULL';
  return db.first(sql, accountId) !== undefined;
}

/** Each signed-in browser or app is a device. Only who may answer hears which are new. */
export function listDevices(w: Workspace, caller: Caller): Record<string, unknown>[] {
  const mayAnswer = isTrusted(w, caller);
  return listSessions(w).map((session) => ({
    ...describeSession(session),
    ...(mayAnswer &&
      session.trustedAt === null && {
        isNew: true,
        confirmationCode: session.confirmationCode ?? undefined,
      }),
  }));
}

/** Keeps that a device is its owner's, and so is the browser in which it is signed in. */
export function confirmDevice({ db, clock }: Pick<Engine, 'db' | 'clock'>, id: string): void {
  const now = clock.now();
  const session = db.first<{ accountId: string; scopes: string }>(
    'SELECT accountId, scopes FROM sessions WHERE id = ?',
    id,
  );
  if (!session) throw notFound('session');
  db.transaction(() => {
    db.run('UPDATE sessions SET trustedAt = ifnull(trustedAt, ?) WHERE id = ?', now, id);
    if (!session.scopes.includes('admin')) return;
    db.run('UPDATE knownBrowsers SET isConfirmed = 1 WHERE sessionId = ?', id);
    const sql = 'UPDATE accounts SET confirmedAt = ifnull(confirmedAt, ?) WHERE id = ?';
    db.run(sql, now, session.accountId);
  });
}

/** The owner's answer to "was this you?". */
export function trustDevice(w: Workspace, caller: Caller, id: string): void {
  if (!isTrusted(w, caller)) {
    const text = 'Answer this on a device that you have used before.';
    throw new Refusal(403, 'not_trusted', text);
  }
  if (!listSessions(w).some((session) => session.id === id)) throw notFound('session');
  confirmDevice(w, id);
  w.events.publish(w.accountId, { kind: 'devices' });
}

/** What an unconfirmed device has let in, as far as nobody has confirmed it since. */
const broughtIn = (w: Workspace, id: string): string[] =>
  isConfirmed(w, { sessionId: id })
    ? []
    : w.db
        .all<{ id: string }>(
          'SELECT id FROM sessions WHERE broughtBy = ? AND accountId = ? AND trustedAt IS NULL',
          id,
          w.accountId,
        )
        .map((other) => other.id);

/** Ends a device for its owner. The one that asks stays in, unless it means itself. */
export function putOut(w: Workspace, caller: Caller, id: string, asking?: ServerResponse): void {
  const isItself = id === caller.sessionId;
  const others = isItself ? [] : broughtIn(w, id).filter((other) => other !== caller.sessionId);
  endSession(w, id, isItself ? 'signedOut' : 'putOut', asking);
  for (const other of others) putOut(w, caller, other, asking);
}

/** A browser holds one session. Who signs in there anew leaves the one before, which nobody could
 * use any more; the same person's browser is no new device. */
export function replaceSession(
  engine: Engine,
  before: Caller,
  id: string,
  asking: ServerResponse,
): void {
  if (before.sessionId === null) return;
  const ofPerson = 'SELECT 1 FROM sessions WHERE id = ? AND accountId = ?';
  if (engine.db.first(ofPerson, id, before.accountId)) {
    if (isTrusted(engine, before)) confirmDevice(engine, id);
    // It answers for what the session before has let in, and whoever has let that one in answers for it:
    // a device may come back by a code of its own.
    engine.db.run(
      `UPDATE sessions SET broughtBy = (SELECT broughtBy FROM sessions WHERE id = ?)
        WHERE id = ? AND broughtBy = ?`,
      before.sessionId,
      id,
      before.sessionId,
    );
    engine.db.run('UPDATE sessions SET broughtBy = ? WHERE broughtBy = ?', id, before.sessionId);
  }
  endSession(workspaceOf(engine, before.accountId), before.sessionId, 'replaced', asking);
}
