import type { ServerResponse } from 'node:http';
import { notFound, Refusal } from '../base/http/refusal';
import { hashOf, newId, newToken } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { isShut } from './invitations';
import { confirmDevice, isFirstDevice } from './trust';

export const LOOPBACK_ACCOUNT = 'local';
export const ALL_SCOPES = ['admin', 'client'];
const LIFETIME = 90 * 24 * 3600_000;
const SEEN_EVERY = 60_000;

export interface Caller {
  accountId: string;
  /** Null for the owner at this computer, who needs no session. */
  sessionId: string | null;
  scopes: string[];
}

interface SessionRow {
  id: string;
  accountId: string;
  label: string;
  personName: string | null;
  scopes: string;
  agent: string;
  createdAt: number;
  lastSeenAt: number;
  expiresAt: number;
  trustedAt: number | null;
  confirmationCode: string | null;
}

export interface NewSession {
  accountId: string;
  /** What the list of devices calls it; absent for its browser and system. */
  label?: string;
  scopes: string[];
  agent: string;
  /** Whoever comes has shown that the device is its owner's. */
  isTrusted?: boolean;
  /** The device that lets it in, if one does. */
  broughtBy?: string | null;
  /** By what the owner knows the device again when asked about it. */
  confirmationCode?: string;
}

export interface OpenedSession {
  id: string;
  token: string;
  label: string;
  expiresAt: number;
}

/** Cookies know no ports, so each engine on this machine uses a name of its own. */
const cookieName = (engine: Engine): string => `tolva_session_${engine.settings.port}`;

export function sessionCookie(engine: Engine, token: string | null): string {
  const life = token === null ? 0 : LIFETIME / 1000;
  return `${cookieName(engine)}=${token ?? ''}; Path=/; HttpOnly; SameSite=Lax; Max-Age=${life}`;
}

/** Also arrives when another page frames the client; browsers keep one for each such page. */
export const framedSessionCookie = (engine: Engine, token: string): string =>
  sessionCookie(engine, token).replace('SameSite=Lax', 'SameSite=None; Secure; Partitioned');

export function readSessionCookie(engine: Engine, header: string | undefined): string | null {
  const start = `${cookieName(engine)}=`;
  const cookie = header?.split(';').find((part) => part.trim().startsWith(start));
  return cookie ? cookie.trim().slice(start.length) : null;
}

/** Whose session a token opens. */
export function findCaller(engine: Engine, token: string): Caller | null {
  const now = engine.clock.now();
  const row = engine.db.first<SessionRow>(
    'SELECT * FROM sessions WHERE tokenHash = ? AND expiresAt > ?',
    hashOf(token),
    now,
  );
  if (!row) return null;
  if (now - row.lastSeenAt > SEEN_EVERY) {
    const sql = 'UPDATE sessions SET lastSeenAt = ? WHERE id = ?';
    engine.db.attempt(() => engine.db.run(sql, now, row.id));
  }
  return { accountId: row.accountId, sessionId: row.id, scopes: JSON.parse(row.scopes) };
}

/** Whether someone who was let in may stay: a session can end while a stream is open. */
export const isSignedIn = (
  { db, clock, settings }: Engine,
  { sessionId }: Pick<Caller, 'sessionId'>,
): boolean =>
  sessionId === null
    ? !settings.needsSignIn
    : db.first('SELECT 1 FROM sessions WHERE id = ? AND expiresAt > ?', sessionId, clock.now()) !==
      undefined;

// The order counts: Edge also calls itself Chrome and Safari, Android also Linux.
const browsers = ['Firefox', 'Edg', 'Chrome', 'Safari'];
const systems = ['Android', 'iPhone', 'iPad', 'Mac OS X', 'Windows', 'Linux'];

const browserOf = (agent: string) =>
  browsers.find((name) => agent.includes(name))?.replace('Edg', 'Edge');
export const systemOf = (agent: string) =>
  systems.find((name) => agent.includes(name))?.replace('Mac OS X', 'macOS');

const nameDevice = (agent: string): string =>
  ['Tolva', browserOf(agent), systemOf(agent)].filter(Boolean).join(' · ');

/** Gives the token that the device carries; the engine keeps only its hash. */
export function openSession(engine: Engine, session: NewSession): OpenedSession {
  if (isShut(engine, session.accountId)) {
    const text = 'The owner of this Tolva has taken back your invitation.';
    throw new Refusal(403, 'invite_revoked', text);
  }
  const [id, token, now] = [newId(), newToken(), engine.clock.now()];
  const expiresAt = now + LIFETIME;
  const label = session.label ?? nameDevice(session.agent);
  const isTrusted = session.isTrusted || isFirstDevice(engine, session.accountId);
  engine.db.transaction(() => {
    engine.db.run(
      `INSERT INTO sessions (id, accountId, tokenHash, label, scopes, agent, createdAt, lastSeenAt,
        expiresAt, broughtBy, confirmationCode, personName)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?,
          (SELECT ifnull(email, 'Tolva') FROM accounts WHERE id = ?))`,
      id,
      session.accountId,
      hashOf(token),
      label,
      JSON.stringify(session.scopes),
      session.agent,
      now,
      now,
      expiresAt,
      session.broughtBy ?? null,
      session.confirmationCode ?? null,
      session.accountId,
    );
    if (isTrusted) confirmDevice(engine, id);
  });
  engine.events.publish(session.accountId, { kind: 'devices' });
  return { id, token, label, expiresAt };
}

/** What ends with a session besides the codes and tickets that belong to it, by how it came to its end.
 * Whoever was put out comes back by no way of their own. */
const endings = {
  /** Its browser has a newer one. */
  replaced: { telegram: false, knownBrowser: false },
  signedOut: { telegram: true, knownBrowser: false },
  putOut: { telegram: true, knownBrowser: true },
};

/** `asking` is the call that ends it, which may be one of the device itself. */
export function endSession(
  w: Workspace,
  id: string,
  ending: keyof typeof endings,
  asking?: ServerResponse,
): void {
  const { telegram, knownBrowser } = endings[ending];
  w.db.transaction(() => {
    if (telegram) {
      w.db.run(
        `DELETE FROM telegramLinks WHERE accountId = ?
          AND telegramId = (SELECT telegramId FROM sessions WHERE id = ?)`,
        w.accountId,
        id,
      );
    }
    const ended = w.db.run('DELETE FROM sessions WHERE id = ? AND accountId = ?', id, w.accountId);
    if (ended === 0) throw notFound('session');
    // The one by which it came, which it could use again, and those that it has asked for.
    w.db.run('DELETE FROM pairings WHERE sessionId = ? OR madeBy = ?', id, id);
    if (knownBrowser) w.db.run('DELETE FROM knownBrowsers WHERE sessionId = ?', id);
  });
  w.openCalls.end(id, asking);
  w.events.publish(w.accountId, { kind: 'devices' });
}

export function endOtherSessions(w: Workspace, currentId: string | null): number {
  const others = listSessions(w).filter((session) => session.id !== currentId);
  for (const { id } of others) endSession(w, id, 'putOut');
  // Also the browsers and Telegrams in which nobody is signed in now.
  const browsers = 'DELETE FROM knownBrowsers WHERE accountId = ? AND sessionId IS NOT ?';
  w.db.run(browsers, w.accountId, currentId);
  const telegrams = `DELETE FROM telegramLinks WHERE accountId = ?
    AND telegramId IS NOT (SELECT telegramId FROM sessions WHERE id = ?)`;
  w.db.run(telegrams, w.accountId, currentId);
  return others.length;
}

export const describeSession = (row: SessionRow): Record<string, unknown> => ({
  id: row.id,
  label: row.label,
  scopes: JSON.parse(row.scopes),
  createdAt: row.createdAt,
  lastSeenAt: row.lastSeenAt,
  expiresAt: row.expiresAt,
  browser: browserOf(row.agent),
  os: systemOf(row.agent),
  trustedAt: row.trustedAt,
});

export function listSessions(w: Workspace): SessionRow[] {
  return w.db.all<SessionRow>(
    'SELECT * FROM sessions WHERE accountId = ? AND expiresAt > ? ORDER BY lastSeenAt DESC',
    w.accountId,
    w.clock.now(),
  );
}
