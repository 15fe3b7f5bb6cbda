import type { ServerResponse } from 'node:http';
import { notFound, Refusal } from '../base/http/refusal';
import { type Engine, type Workspace, workspaceOf } from '../context';
import {
  type Caller,
  closeSession,
  describeSession,
  LOOPBACK_ACCOUNT,
  listSessions,
} from './sessions';

/** Whether a device may speak for the owner: it was itself found to be theirs, and has full rights. */
export const isTrusted = ({ db }: Engine, { sessionId, scopes }: Caller): boolean =>
  scopes.includes('admin') &&
  (sessionId === null ||
    db.first('SELECT 1 FROM sessions WHERE id = ? AND trustedAt IS NOT NULL', sessionId) !==
      undefined);

/** Whether anybody is left to ask "was this you?". The first device of an account has nobody. */
export function hasTrusted({ db, clock, settings }: Engine, accountId: string): boolean {
  if (accountId === LOOPBACK_ACCOUNT && !settings.needsSignIn) return true;
  const sql = `SELECT 1 FROM sessions, json_each(scopes) AS scope
    WHERE accountId = ? AND expiresAt > ? AND trustedAt IS NOT NULL AND scope.value = 'admin'`;
  return db.first(sql, accountId, clock.now()) !== undefined;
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

/** The owner's answer to "was this you?". */
export function trustDevice(w: Workspace, caller: Caller, id: string): void {
  if (!isTrusted(w, caller)) {
    const text = 'Answer this on a device that you have used before.';
    throw new Refusal(403, 'not_trusted', text);
  }
  const sql = 'UPDATE sessions SET trustedAt = ? WHERE id = ? AND accountId = ?';
  if (w.db.run(sql, w.clock.now(), id, w.accountId) === 0) throw notFound('session');
  w.events.publish(w.accountId, { kind: 'devices' });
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
  if (isTrusted(engine, before)) {
    engine.db.run(
      'UPDATE sessions SET trustedAt = ? WHERE id = ? AND accountId = ? AND trustedAt IS NULL',
      engine.clock.now(),
      id,
      before.accountId,
    );
  }
  closeSession(workspaceOf(engine, before.accountId), before.sessionId, asking);
}
