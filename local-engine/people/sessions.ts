import { notFound } from '../base/http/refusal';
import { hashOf, newId, newToken } from '../base/ids';
import type { Engine, Workspace } from '../context';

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
  scopes: string;
  agent: string;
  createdAt: number;
  lastSeenAt: number;
  expiresAt: number;
  trustedAt: number | null;
}

export interface NewSession {
  accountId: string;
  label: string;
  scopes: string[];
  agent: string;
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
    engine.db.run('UPDATE sessions SET lastSeenAt = ? WHERE id = ?', now, row.id);
  }
  return { accountId: row.accountId, sessionId: row.id, scopes: JSON.parse(row.scopes) };
}

/** Whether someone who was let in may stay: a session can end while a stream is open. */
export const isSignedIn = ({ db, clock }: Engine, { sessionId }: Caller): boolean =>
  sessionId === null ||
  db.first('SELECT 1 FROM sessions WHERE id = ? AND expiresAt > ?', sessionId, clock.now()) !==
    undefined;

/** Gives the token that the device carries; the engine keeps only its hash. */
export function openSession(engine: Engine, session: NewSession): OpenedSession {
  const [id, token, now] = [newId(), newToken(), engine.clock.now()];
  const expiresAt = now + LIFETIME;
  engine.db.run(
    `INSERT INTO sessions
      (id, accountId, tokenHash, label, scopes, agent, createdAt, lastSeenAt, expiresAt, trustedAt)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    session.accountId,
    hashOf(token),
    session.label,
    JSON.stringify(session.scopes),
    session.agent,
    now,
    now,
    expiresAt,
    now,
  );
  return { id, token, label: session.label, expiresAt };
}

export function endSession(w: Workspace, id: string): void {
  const ended = w.db.run('DELETE FROM sessions WHERE id = ? AND accountId = ?', id, w.accountId);
  if (ended === 0) throw notFound('session');
  w.events.closeSession(id);
}

export function trustSession(w: Workspace, id: string): void {
  const sql = 'UPDATE sessions SET trustedAt = ? WHERE id = ? AND accountId = ?';
  if (w.db.run(sql, w.clock.now(), id, w.accountId) === 0) throw notFound('session');
}

export function endOtherSessions(w: Workspace, currentId: string | null): number {
  const others = listSessions(w).filter((session) => session.id !== currentId);
  for (const { id } of others) endSession(w, id);
  return others.length;
}

export const describeSession = (row: SessionRow): Record<string, unknown> => ({
  id: row.id,
  label: row.label,
  scopes: JSON.parse(row.scopes),
  createdAt: row.createdAt,
  lastSeenAt: row.lastSeenAt,
  expiresAt: row.expiresAt,
  browser: /Firefox|Edg|Chrome|Safari/.exec(row.agent)?.[0].replace('Edg', 'Edge'),
  os: /Android|iPhone|iPad|Mac OS X|Windows|Linux/
    .exec(row.agent)?.[0]
    .replace('Mac OS X', 'macOS'),
  trustedAt: row.trustedAt,
});

export function listSessions(w: Workspace): SessionRow[] {
  return w.db.all<SessionRow>(
    'SELECT * FROM sessions WHERE accountId = ? AND expiresAt > ? ORDER BY lastSeenAt DESC',
    w.accountId,
    w.clock.now(),
  );
}
