import type { Context } from 'hono';
import { setCookie } from 'hono/cookie';
import { readCookies } from '../base/http/readCookies';
import { usesOwnAddress } from '../base/http/remoteAddress';
import { hashOf, newToken } from '../base/ids';
import type { ApiEnv, Engine } from '../context';

// The owner of this computer needs no session here: the address that the engine prints gives the
// browser a cookie. Where a request comes from proves nothing, because programs, tools and proxies
// on this computer send requests for others.

type ApiContext = Context<ApiEnv>;

/** In seconds, counted from the last time that the browser has opened Tolva. */
const LIFETIME = 365 * 24 * 3600;

/**
 * The name belongs to the data folder and not to the port, because engines behind SSH or Docker can
 * have the same port.
 */
const cookieNameOf = ({ db }: Pick<Engine, 'db'>): string =>
  `tolva_owner_${db.first<{ value: string }>("SELECT value FROM meta WHERE key = 'ownerCookie'")?.value}`;

/** Whether the owner needs no session for a request. */
export const isOwnersPlace = ({ settings }: Pick<Engine, 'settings'>, c: ApiContext): boolean =>
  !settings.needsSignIn && usesOwnAddress(c);

/** The engine stores only a hash of the cookie, which also serves as the id of the browser. */
export function isOwnerBrowser({ db, clock }: Pick<Engine, 'db' | 'clock'>, id: string): boolean {
  const sql = 'SELECT 1 FROM ownerBrowsers WHERE id = ? AND expiresAt > ?';
  return db.first(sql, id, clock.now()) !== undefined;
}

const findToken = (engine: Engine, c: ApiContext): string | undefined =>
  readCookies(c, cookieNameOf(engine)).find((token) => isOwnerBrowser(engine, hashOf(token)));

/** Returns the id of the requesting browser if it is the owner's and on this computer. */
export function findOwnerBrowser(engine: Engine, c: ApiContext): string | null {
  const token = isOwnersPlace(engine, c) && findToken(engine, c);
  return token ? hashOf(token) : null;
}

/** Whether the requesting browser is the owner's, and nobody has signed in there since signing out. */
export function isOwnerWithoutSession(engine: Engine, c: ApiContext): boolean {
  const sql = 'SELECT 1 FROM ownerBrowsers WHERE id = ? AND NOT hasSession';
  return engine.db.first(sql, findOwnerBrowser(engine, c)) !== undefined;
}

/** Call it when somebody signs in or out in a browser on this computer. */
export function noteSession(engine: Engine, c: ApiContext, hasSession: boolean): void {
  const sql = 'UPDATE ownerBrowsers SET hasSession = ? WHERE id = ?';
  // A full disk must not keep the owner out.
  engine.db.attempt(() => engine.db.run(sql, hasSession ? 1 : 0, findOwnerBrowser(engine, c)));
}

function saveCookie(engine: Engine, c: ApiContext, token: string): void {
  engine.db.run(
    `INSERT INTO ownerBrowsers (id, expiresAt) VALUES (?, ?)
      ON CONFLICT DO UPDATE SET expiresAt = excluded.expiresAt`,
    hashOf(token),
    engine.clock.now() + LIFETIME * 1000,
  );
  // With `Strict`, the browser would arrive without it from the sign-in page of an MCP server.
  const options = { path: '/', httpOnly: true, sameSite: 'Lax', maxAge: LIFETIME } as const;
  setCookie(c, cookieNameOf(engine), token, options);
}

export function rememberOwnerBrowser(engine: Engine, c: ApiContext): void {
  engine.db.run('DELETE FROM ownerBrowsers WHERE expiresAt < ?', engine.clock.now());
  saveCookie(engine, c, newToken());
}

/** Call it when the browser opens Tolva. */
export function renewOwnerBrowser(engine: Engine, c: ApiContext): void {
  const token = findToken(engine, c);
  // A full disk must not keep the owner out.
  if (token) engine.db.attempt(() => saveCookie(engine, c, token));
}

/** Ends the owner's access in all browsers except `currentId`, and returns their number. */
export function endOtherOwnerBrowsers(
  { db, openRequests }: Pick<Engine, 'db' | 'openRequests'>,
  currentId: string | null,
): number {
  const others = db.all<{ id: string }>(
    'SELECT id FROM ownerBrowsers WHERE id IS NOT ?',
    currentId,
  );
  db.run('DELETE FROM ownerBrowsers WHERE id IS NOT ?', currentId);
  db.afterCommit(() => {
    for (const { id } of others) openRequests.abort(id);
  });
  return others.length;
}
