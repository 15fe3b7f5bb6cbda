import type { ServerResponse } from 'node:http';
import { ApiError, notFound } from '../base/http/apiError';
import { type Engine, type Workspace, workspaceOf } from '../context';
import {
  type Caller,
  describeSession,
  endSession,
  inheritTelegramLinks,
  LOOPBACK_ACCOUNT,
  listSessions,
} from './sessions';

// A device is confirmed once it is known to belong to the account's owner: the first device of an
// account, and any that a confirmed device with full rights, a passkey, an authenticator or the
// engine's computer confirms. Every device with full rights may remove others, even confirmed
// ones. When no confirmed device is left, none is confirmed automatically, or a thief could lock
// the owner out that way. An unconfirmed device cannot set up a permanent way to sign in, and the
// devices that it let in are removed with it.

export const isConfirmedDevice = (
  { db }: Pick<Engine, 'db'>,
  { sessionId }: Pick<Caller, 'sessionId'>,
): boolean =>
  sessionId === null ||
  db.first('SELECT 1 FROM sessions WHERE id = ? AND trustedAt IS NOT NULL', sessionId) !==
    undefined;

/** Whether a device may act for the owner: it is confirmed and has full rights. */
export const canConfirmDevices = (engine: Pick<Engine, 'db'>, caller: Caller): boolean =>
  caller.scopes.includes('admin') && isConfirmedDevice(engine, caller);

/**
 * Call it before adding permanent ways to sign in: passkeys, authenticators and linked accounts.
 */
export function requireConfirmedDevice(engine: Pick<Engine, 'db'>, caller: Caller): void {
  if (isConfirmedDevice(engine, caller)) return;
  const text =
    'This device is new. Confirm it on one that you have used before, or sign in here with a passkey.';
  throw new ApiError(403, 'device_not_confirmed', text);
}

/**
 * Whether an account has never had a confirmed device. The account of the computer's owner counts
 * as having one, unless everybody has to sign in.
 */
export function isFirstDevice({ db, settings }: Engine, accountId: string): boolean {
  if (accountId === LOOPBACK_ACCOUNT && !settings.needsSignIn) return false;
  const sql = 'SELECT 1 FROM accounts WHERE id = ? AND confirmedAt IS NULL';
  return db.first(sql, accountId) !== undefined;
}

/**
 * Every signed-in browser or app is a device. Only callers who may confirm devices see which ones
 * are new.
 */
export function listDevices(w: Workspace, caller: Caller): Record<string, unknown>[] {
  const mayAnswer = canConfirmDevices(w, caller);
  return listSessions(w).map((session) => ({
    ...describeSession(session),
    ...(mayAnswer &&
      session.trustedAt === null && {
        isNew: true,
        confirmationCode: session.confirmationCode ?? undefined,
      }),
  }));
}

/** Stores that a device belongs to the account's owner, and so does its browser. */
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

/** The owner has answered "was this you?" with yes. */
export function confirmDeviceByOwner(w: Workspace, caller: Caller, id: string): void {
  if (!canConfirmDevices(w, caller)) {
    const text = 'Answer this on a device that you have used before.';
    throw new ApiError(403, 'not_trusted', text);
  }
  if (!listSessions(w).some((session) => session.id === id)) throw notFound('session');
  confirmDevice(w, id);
  w.events.publish(w.accountId, { kind: 'devices' });
}

/** Returns the devices that an unconfirmed device has let in and that are still unconfirmed. */
const listDevicesLetInBy = (w: Workspace, id: string): string[] =>
  isConfirmedDevice(w, { sessionId: id })
    ? []
    : w.db
        .all<{ id: string }>(
          'SELECT id FROM sessions WHERE broughtBy = ? AND accountId = ? AND trustedAt IS NULL',
          id,
          w.accountId,
        )
        .map((other) => other.id);

/**
 * Signs out a device for the account's owner. The requesting device stays signed in, unless it
 * removes itself.
 */
export function removeDevice(
  w: Workspace,
  caller: Caller,
  id: string,
  currentResponse?: ServerResponse,
): void {
  const isItself = id === caller.sessionId;
  const others = isItself
    ? []
    : listDevicesLetInBy(w, id).filter((other) => other !== caller.sessionId);
  endSession(w, id, isItself ? 'signedOut' : 'removed', currentResponse);
  for (const other of others) removeDevice(w, caller, other, currentResponse);
}

/**
 * A browser has one session. A new sign-in ends the old session, whose token is lost. If the same
 * person signs in again, the browser does not count as a new device.
 */
export function replaceSession(
  engine: Engine,
  before: Caller,
  id: string,
  currentResponse: ServerResponse,
): void {
  if (before.sessionId === null) return;
  const ofPerson = 'SELECT 1 FROM sessions WHERE id = ? AND accountId = ?';
  if (engine.db.first(ofPerson, id, before.accountId)) {
    if (canConfirmDevices(engine, before)) confirmDevice(engine, id);
    // The new session takes over the devices that the old one let in. It also keeps the device by
    // which the old one was let in, because a device may return with a code that it created
    // itself.
    engine.db.run(
      `UPDATE sessions SET broughtBy = (SELECT broughtBy FROM sessions WHERE id = ?)
        WHERE id = ? AND broughtBy = ?`,
      before.sessionId,
      id,
      before.sessionId,
    );
    engine.db.run('UPDATE sessions SET broughtBy = ? WHERE broughtBy = ?', id, before.sessionId);
    inheritTelegramLinks(engine, before.sessionId, id);
    // A Telegram user who signs in there in another way is still the same device.
    engine.db.run(
      `UPDATE sessions SET telegramId = (SELECT telegramId FROM sessions WHERE id = ?)
        WHERE id = ? AND telegramId IS NULL`,
      before.sessionId,
      id,
    );
  }
  endSession(workspaceOf(engine, before.accountId), before.sessionId, 'replaced', currentResponse);
}
