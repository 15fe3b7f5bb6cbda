import type { Context } from 'hono';
import { setCookie } from 'hono/cookie';
import { readCookies } from '../base/http/readCookies';
import { hashOf, newToken } from '../base/ids';
import type { ApiEnv, Engine } from '../context';
import { confirmDevice } from './confirmedDevices';
import { inheritTelegramLinks } from './sessions';

type ApiContext = Context<ApiEnv>;

/** In seconds. Browsers store no cookie for longer. */
const LIFETIME = 400 * 24 * 3600;

/** Browsers share cookies between ports, so each engine on this computer uses its own name. */
const cookieNameOf = ({ settings }: Pick<Engine, 'settings'>) => `tolva_browser_${settings.port}`;

/**
 * Returns the id of the requesting browser if the account has used it before, even if it has no
 * session now.
 */
export function findKnownBrowser(
  engine: Engine,
  c: ApiContext,
  accountId: string,
): string | undefined {
  const sql = 'SELECT 1 FROM knownBrowsers WHERE tokenHash = ? AND accountId = ?';
  return readCookies(c, cookieNameOf(engine))
    .map(hashOf)
    .find((tokenHash) => engine.db.first(sql, tokenHash, accountId));
}

/** Like `findKnownBrowser`, for the account with this e-mail address. */
export function findKnownBrowserByEmail(
  engine: Engine,
  c: ApiContext,
  email: string,
): string | undefined {
  const account = engine.db.first<{ id: string }>('SELECT id FROM accounts WHERE email = ?', email);
  return account && findKnownBrowser(engine, c, account.id);
}

export const hasBrowserCookie = (engine: Engine, c: ApiContext): boolean =>
  readCookies(c, cookieNameOf(engine)).length > 0;

/**
 * Remembers the browser of a session. A confirmed browser stays confirmed when the same person
 * signs in there again.
 */
export function rememberBrowser(
  engine: Engine,
  c: ApiContext,
  sessionId: string,
  isSecure = false,
): void {
  const { db } = engine;
  const isKnown = 'SELECT 1 FROM knownBrowsers WHERE tokenHash = ?';
  const oldTokens = readCookies(c, cookieNameOf(engine));
  const token = oldTokens.find((one) => db.first(isKnown, hashOf(one))) ?? newToken();
  // A full disk must not prevent the sign-in.
  db.attempt(() => saveBrowser(engine, hashOf(token), sessionId));
  setCookie(c, cookieNameOf(engine), token, {
    path: '/api',
    httpOnly: true,
    sameSite: 'Lax',
    maxAge: LIFETIME,
    secure: isSecure,
  });
}

function saveBrowser(engine: Engine, tokenHash: string, sessionId: string): void {
  const { db } = engine;
  const previous = db.first<{ sessionId: string }>(
    `SELECT sessionId FROM knownBrowsers
      WHERE tokenHash = ? AND accountId = (SELECT accountId FROM sessions WHERE id = ?)`,
    tokenHash,
    sessionId,
  );
  if (previous) inheritTelegramLinks(engine, previous.sessionId, sessionId);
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
