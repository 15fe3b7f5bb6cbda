import type { Context } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { hashOf, newToken } from '../base/ids';
import type { ApiEnv, Engine } from '../context';
import { confirmDevice } from './trust';

type Call = Context<ApiEnv>;

/** As long as browsers keep anything. */
const LIFETIME = 400 * 24 * 3600;

/** Cookies know no ports, so each engine on this machine uses a name of its own. */
const nameOf = ({ settings }: Pick<Engine, 'settings'>) => `tolva_browser_${settings.port}`;

/** The browser that asks, if this account has used it before; also when nobody is signed in there. */
export function findBrowser(engine: Engine, c: Call, accountId: string): string | undefined {
  const tokenHash = hashOf(getCookie(c, nameOf(engine)) ?? '');
  const sql = 'SELECT 1 FROM knownBrowsers WHERE tokenHash = ? AND accountId = ?';
  return engine.db.first(sql, tokenHash, accountId) ? tokenHash : undefined;
}

/** The same for whoever only names an address. */
export function findBrowserOf(engine: Engine, c: Call, email: string): string | undefined {
  const account = engine.db.first<{ id: string }>('SELECT id FROM accounts WHERE email = ?', email);
  return account && findBrowser(engine, c, account.id);
}

export const isRemembered = (engine: Engine, c: Call): boolean =>
  getCookie(c, nameOf(engine)) !== undefined;

/** Remembers the browser in which a session lies. One that was confirmed stays so when its person signs
 * in there again. */
export function rememberBrowser(
  engine: Engine,
  c: Call,
  sessionId: string,
  isSecure = false,
): void {
  const { db } = engine;
  const kept = getCookie(c, nameOf(engine));
  const isOwn = db.first('SELECT 1 FROM knownBrowsers WHERE tokenHash = ?', hashOf(kept ?? ''));
  const token = kept && isOwn ? kept : newToken();
  // A full disk keeps nobody out.
  db.attempt(() => noteBrowser(engine, hashOf(token), sessionId));
  setCookie(c, nameOf(engine), token, {
    path: '/api',
    httpOnly: true,
    sameSite: 'Lax',
    maxAge: LIFETIME,
    secure: isSecure,
  });
}

function noteBrowser(engine: Engine, tokenHash: string, sessionId: string): void {
  const { db } = engine;
  db.run(
    `INSERT INTO knownBrowsers (tokenHash, accountId, sessionId, isConfirmed)
      SELECT ?, accountId, id, trustedAt IS NOT NULL AND scopes LIKE '%admin%'
        FROM sessions WHERE id = ?
      ON CONFLICT DO UPDATE SET sessionId = excluded.sessionId,
        isConfirmed = max(isConfirmed, excluded.isConfirmed)`,
    tokenHash,
    sessionId,
  );
  const isConfirmed = 'SELECT 1 FROM knownBrowsers WHERE sessionId = ? AND isConfirmed';
  if (db.first(isConfirmed, sessionId)) confirmDevice(engine, sessionId);
}
