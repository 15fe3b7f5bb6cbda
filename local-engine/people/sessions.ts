import type { ServerResponse } from 'node:http';
import type { Context } from 'hono';
import { collapseText } from '../../src/engine/migration/text';
import { ApiError, notFound } from '../base/http/apiError';
import { readCookies } from '../base/http/readCookies';
import { usesOwnAddress } from '../base/http/remoteAddress';
import { hashOf, newId, newToken } from '../base/ids';
import type { ApiEnv, Engine, Workspace } from '../context';
import { isBlocked } from './accountInvites';
import { confirmDevice, isFirstDevice } from './confirmedDevices';
import {
  endOtherOwnerBrowsers,
  isOwnerBrowser,
  isOwnerWithoutSession,
  noteSession,
} from './ownerBrowsers';

export const LOOPBACK_ACCOUNT = 'local';
export const ALL_SCOPES = ['admin', 'client'];
const LIFETIME = 90 * 24 * 3600_000;
const SEEN_INTERVAL = 60_000;

export interface Caller {
  accountId: string;
  /** Null in the owner's browsers on this computer, which need no session. */
  sessionId: string | null;
  /** The id of the owner's browser, if the caller has no session. */
  ownerBrowser?: string;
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
  /** The name in the list of devices. By default it is made of browser and system. */
  label?: string;
  scopes: string[];
  agent: string;
  /** The sign-in has proven that the device belongs to the account's owner. */
  isTrusted?: boolean;
  /** The session of the device that let this one in. */
  broughtBy?: string | null;
  /** A part of the pairing code, by which the owner recognises the device when asked about it. */
  confirmationCode?: string;
}

export interface OpenedSession {
  id: string;
  token: string;
  label: string;
  expiresAt: number;
}

/** Browsers share cookies between ports, so each engine on this computer uses its own name. */
const cookieName = (engine: Engine): string => `tolva_session_${engine.settings.port}`;

export function sessionCookie(engine: Engine, token: string | null): string {
  const life = token === null ? 0 : LIFETIME / 1000;
  return `${cookieName(engine)}=${token ?? ''}; Path=/; HttpOnly; SameSite=Lax; Max-Age=${life}`;
}

/**
 * Returns a session cookie that browsers also send when another page shows the client in a frame.
 * They store a separate cookie for each such page.
 */
export const framedSessionCookie = (engine: Engine, token: string): string =>
  sessionCookie(engine, token).replace('SameSite=Lax', 'SameSite=None; Secure; Partitioned');

/**
 * Returns the token of the browser's session, or of an ended one if there is no other. Browsers share
 * cookies between ports, so a page of any other server on this computer can add the session of
 * somebody else, who would get what is written here. At this computer's own address only those count
 * that were opened there. A made-up cookie would look like an ended session and keep the owner out,
 * so in the owner's browser it counts only if somebody has signed in there.
 */
export function readSessionCookie(engine: Engine, c: Context<ApiEnv>): string | null {
  const isElsewhere = 'SELECT 1 FROM sessions WHERE tokenHash = ? AND NOT isOpenedHere';
  const tokens = readCookies(c, cookieName(engine)).filter(
    (token) => !usesOwnAddress(c) || !engine.db.first(isElsewhere, hashOf(token)),
  );
  const living = tokens.find((token) => findCaller(engine, token));
  return living ?? (isOwnerWithoutSession(engine, c) ? null : (tokens[0] ?? null));
}

/** Call it when a browser gets the cookie of a new session. */
export function noteOpenedHere(c: Context<ApiEnv>, id: string): void {
  if (!usesOwnAddress(c)) return;
  const { workspace } = c.var;
  workspace.db.run('UPDATE sessions SET isOpenedHere = 1 WHERE id = ?', id);
  noteSession(workspace, c, true);
}

/** Returns null if the session has expired. */
export function findCaller(engine: Engine, token: string): Caller | null {
  const now = engine.clock.now();
  const row = engine.db.first<SessionRow>(
    'SELECT * FROM sessions WHERE tokenHash = ? AND expiresAt > ?',
    hashOf(token),
    now,
  );
  if (!row) return null;
  if (now - row.lastSeenAt > SEEN_INTERVAL) {
    const sql = 'UPDATE sessions SET lastSeenAt = ? WHERE id = ?';
    engine.db.attempt(() => engine.db.run(sql, now, row.id));
  }
  return { accountId: row.accountId, sessionId: row.id, scopes: JSON.parse(row.scopes) };
}

/** Whether a caller is still signed in. A session can end while its stream is open. */
export const isSignedIn = (
  engine: Pick<Engine, 'db' | 'clock'>,
  { sessionId, ownerBrowser = '' }: Pick<Caller, 'sessionId' | 'ownerBrowser'>,
): boolean =>
  sessionId === null
    ? isOwnerBrowser(engine, ownerBrowser)
    : engine.db.first(
        'SELECT 1 FROM sessions WHERE id = ? AND expiresAt > ?',
        sessionId,
        engine.clock.now(),
      ) !== undefined;

// The first match is used, so the order matters: the user agent of Edge also contains "Chrome"
// and "Safari", and that of Android also "Linux".
const browsers = ['Firefox', 'Edg', 'Chrome', 'Safari'];
const systems = ['Android', 'iPhone', 'iPad', 'Mac OS X', 'Windows', 'Linux'];

const browserOf = (agent: string) =>
  browsers.find((name) => agent.includes(name))?.replace('Edg', 'Edge');
export const systemOf = (agent: string) =>
  systems.find((name) => agent.includes(name))?.replace('Mac OS X', 'macOS');

const nameDevice = (agent: string): string =>
  ['Tolva', browserOf(agent), systemOf(agent)].filter(Boolean).join(' · ');

/** Returns the device's token. The engine stores only its hash. */
export function openSession(engine: Engine, session: NewSession): OpenedSession {
  if (isBlocked(engine, session.accountId)) {
    const text = 'The owner of this Tolva has withdrawn your invitation.';
    throw new ApiError(403, 'invite_revoked', text);
  }
  const [id, token, now] = [newId(), newToken(), engine.clock.now()];
  const expiresAt = now + LIFETIME;
  const label = collapseText(session.label ?? '') || nameDevice(session.agent);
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

/**
 * What is deleted together with a session, for each way in which it can end. A removed device
 * must not be able to sign in again by itself, nor through a Telegram user that it has linked.
 */
const endings = {
  /** The same browser has a newer session. */
  replaced: { telegram: false, knownBrowser: false, linkedTelegrams: false },
  signedOut: { telegram: true, knownBrowser: false, linkedTelegrams: false },
  removed: { telegram: true, knownBrowser: true, linkedTelegrams: true },
};

/** Call it when a device signs in anew, so that its Telegram links still end with it. */
export function inheritTelegramLinks({ db }: Pick<Engine, 'db'>, before: string, id: string): void {
  db.run('UPDATE telegramLinks SET madeBy = ? WHERE madeBy = ?', id, before);
}

/**
 * Ends a session and all its open requests. `currentResponse` is left open: it belongs to the
 * request that ends the session, which may come from the same device.
 */
export function endSession(
  w: Workspace,
  id: string,
  ending: keyof typeof endings,
  currentResponse?: ServerResponse,
): void {
  const { telegram, knownBrowser, linkedTelegrams } = endings[ending];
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
    // Deletes the code that let the device in, because it could be used again, and the codes that
    // the device requested.
    w.db.run('DELETE FROM pairings WHERE sessionId = ? OR madeBy = ?', id, id);
    if (knownBrowser) w.db.run('DELETE FROM knownBrowsers WHERE sessionId = ?', id);
    if (linkedTelegrams) w.db.run('DELETE FROM telegramLinks WHERE madeBy = ?', id);
    w.db.afterCommit(() => {
      w.openRequests.abort(id, currentResponse);
      w.events.publish(w.accountId, { kind: 'devices' });
    });
  });
}

export function endOtherSessions(
  w: Workspace,
  { sessionId: currentId, ownerBrowser }: Pick<Caller, 'sessionId' | 'ownerBrowser'>,
): number {
  const others = listSessions(w).filter((session) => session.id !== currentId);
  // A transaction for each session would write to the disk as many times.
  w.db.transaction(() => {
    for (const { id } of others) endSession(w, id, 'removed');
  });
  // Also forget browsers and Telegram accounts that are not signed in at the moment.
  const browsers = 'DELETE FROM knownBrowsers WHERE accountId = ? AND sessionId IS NOT ?';
  w.db.run(browsers, w.accountId, currentId);
  const telegrams = `DELETE FROM telegramLinks WHERE accountId = ?
    AND telegramId IS NOT (SELECT telegramId FROM sessions WHERE id = ?)`;
  w.db.run(telegrams, w.accountId, currentId);
  endOtherOwnerAccess(w, { sessionId: currentId, ownerBrowser });
  return others.length;
}

/**
 * Ends the other ways in that are not listed as devices: unused codes, and the owner's browsers on
 * this computer. Returns the number of these browsers.
 */
export function endOtherOwnerAccess(
  w: Workspace,
  { sessionId, ownerBrowser }: Pick<Caller, 'sessionId' | 'ownerBrowser'>,
): number {
  const codes = 'DELETE FROM pairings WHERE accountId = ? AND (madeBy IS NULL OR madeBy IS NOT ?)';
  w.db.run(codes, w.accountId, sessionId);
  return w.accountId === LOOPBACK_ACCOUNT ? endOtherOwnerBrowsers(w, ownerBrowser ?? null) : 0;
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
