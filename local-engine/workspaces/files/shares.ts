import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { notFound } from '../../base/http/apiError';
import type { Engine, Workspace } from '../../context';
import { isBlocked } from '../../people/accountInvites';
import { findRoom } from '../rooms';

export type ShareBrand = 'tolva' | 'vantrel';

export interface ShareRow {
  id: string;
  title: string;
  html: string;
  brandMode: ShareBrand;
  pinHash: string | null;
  expiresAt: number;
  revokedAt: number | null;
}

export interface NewShare {
  title: string;
  html: string;
  brandMode: ShareBrand;
  lifetimeMs: number;
  pin: string | undefined;
}

const HOUR = 3600_000;
/**
 * Each wrong PIN counts against its link for 6 hours, and 10 of them lock the link. Guessing for
 * a month finds a PIN of four digits with a probability of about 1 %.
 */
const [WRONG_PIN_PENALTY, MAX_WRONG_PINS] = [6 * HOUR, 10];

/** A slow hash function, so that PINs are hard to guess from a stolen database. */
const scryptAsync = promisify<string, Buffer, number, object, Buffer>(scrypt);
const hashPin = (pin: string, salt: Buffer): Promise<Buffer> =>
  scryptAsync(pin, salt, 32, { N: 2 ** 15, maxmem: 2 ** 26 });

const describeShare = (share: Omit<ShareRow, 'html'>, now: number) => {
  const { id, expiresAt, revokedAt, brandMode, pinHash } = share;
  const expired = expiresAt <= now;
  return {
    id,
    status: revokedAt !== null ? 'revoked' : expired ? 'expired' : 'active',
    expired,
    expiresAt,
    revokedAt,
    hasPin: pinHash !== null,
    brandMode,
  };
};

/** Deletes the content of expired pages, which can no longer be opened. */
function clearExpiredPages({ db, clock }: Engine): void {
  const sql = "UPDATE shares SET html = '', title = '' WHERE expiresAt <= ? AND html != ''";
  db.attempt(() => db.run(sql, clock.now()));
}

export async function publishPage(w: Workspace, share: NewShare) {
  clearExpiredPages(w);
  const { title, html, brandMode, lifetimeMs, pin } = share;
  const salt = randomBytes(16);
  const pinHash = pin
    ? `${salt.toString('hex')}:${(await hashPin(pin, salt)).toString('hex')}`
    : null;
  const now = w.clock.now();
  const id = randomBytes(16).toString('base64url');
  const expiresAt = now + lifetimeMs;
  w.db.run(
    `INSERT INTO shares (id, accountId, title, html, brandMode, pinHash, createdAt, expiresAt)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    title,
    html,
    brandMode,
    pinHash,
    now,
    expiresAt,
  );
  return describeShare({ id, title, brandMode, pinHash, expiresAt, revokedAt: null }, now);
}

export function listShares(w: Workspace) {
  clearExpiredPages(w);
  const sql = `SELECT id, title, brandMode, pinHash, expiresAt, revokedAt FROM shares
    WHERE accountId = ? ORDER BY createdAt DESC`;
  const now = w.clock.now();
  return w.db.all<ShareRow>(sql, w.accountId).map((share) => describeShare(share, now));
}

/** The shared pages whose links still work. */
export const listActivePages = (w: Workspace) =>
  w.db.all<{ id: string; title: string; createdAt: number }>(
    `SELECT id, title, createdAt FROM shares
      WHERE accountId = ? AND revokedAt IS NULL AND expiresAt > ? ORDER BY createdAt DESC`,
    w.accountId,
    w.clock.now(),
  );

export function revokeShare(w: Workspace, id: string): void {
  const sql = `UPDATE shares SET revokedAt = COALESCE(revokedAt, ?), html = '', title = ''
    WHERE id = ? AND accountId = ?`;
  if (w.db.run(sql, w.clock.now(), id, w.accountId) === 0) throw notFound('link');
}

/**
 * Returns undefined for expired and revoked links, and for those of people who were removed from
 * this Tolva.
 */
export function findActiveShare(engine: Engine, id: string): ShareRow | undefined {
  const share = engine.db.first<ShareRow & { accountId: string }>(
    'SELECT * FROM shares WHERE id = ? AND revokedAt IS NULL AND expiresAt > ?',
    id,
    engine.clock.now(),
  );
  if (!share) return undefined;
  const publisher = findRoom(engine, share.accountId)?.ownerId ?? share.accountId;
  return isBlocked(engine, publisher) ? undefined : share;
}

/**
 * Checks the PIN of a shared page. After too many wrong PINs the link is locked for some time:
 * the result is then "tired", even for the right PIN.
 */
export async function checkPin(
  { db, clock }: Engine,
  { id, pinHash }: ShareRow,
  pin: string,
): Promise<'right' | 'wrong' | 'tired'> {
  const now = clock.now();
  // Counted before the slow hashing, so that many parallel attempts gain nothing.
  const isCounted = db.run(
    `UPDATE shares SET pinTiredUntil = MAX(pinTiredUntil, ?) + ?
      WHERE id = ? AND pinTiredUntil <= ?`,
    now,
    WRONG_PIN_PENALTY,
    id,
    now + WRONG_PIN_PENALTY * (MAX_WRONG_PINS - 1),
  );
  if (isCounted === 0) return 'tired';
  const [salt = '', hash = ''] = (pinHash ?? '').split(':');
  const given = await hashPin(pin, Buffer.from(salt, 'hex'));
  if (!timingSafeEqual(given, Buffer.from(hash, 'hex'))) return 'wrong';
  db.run('UPDATE shares SET pinTiredUntil = pinTiredUntil - ? WHERE id = ?', WRONG_PIN_PENALTY, id);
  return 'right';
}
