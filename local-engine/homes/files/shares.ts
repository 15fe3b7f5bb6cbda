import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { notFound } from '../../base/http/refusal';
import type { Engine, Workspace } from '../../context';
import { isShut } from '../../people/invitations';
import { lookUpRoom } from '../rooms';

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
/** Every wrong PIN is held against its link for so long, and only so many at a time: a month of
 * guessing finds a PIN of four digits in one case of seventy. */
const [TRY_LASTS, MOST_TRIES] = [6 * HOUR, 10];

/** Slow on purpose, for whoever gets hold of the data. */
const derive = promisify<string, Buffer, number, object, Buffer>(scrypt);
const hashPin = (pin: string, salt: Buffer): Promise<Buffer> =>
  derive(pin, salt, 32, { N: 2 ** 15, maxmem: 2 ** 26 });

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

/** Nobody can open these pages any more, so there is no reason to keep what they held. */
function emptyClosedPages({ db, clock }: Engine): void {
  const sql = "UPDATE shares SET html = '', title = '' WHERE expiresAt <= ? AND html != ''";
  db.attempt(() => db.run(sql, clock.now()));
}

export async function publishPage(w: Workspace, share: NewShare) {
  emptyClosedPages(w);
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
  emptyClosedPages(w);
  const sql = `SELECT id, title, brandMode, pinHash, expiresAt, revokedAt FROM shares
    WHERE accountId = ? ORDER BY createdAt DESC`;
  const now = w.clock.now();
  return w.db.all<ShareRow>(sql, w.accountId).map((share) => describeShare(share, now));
}

/** The pages that their links still open. */
export const listOpenPages = (w: Workspace) =>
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

/** A page that its link still opens. Links of whoever was put out of this Tolva open nothing. */
export function findOpenShare(engine: Engine, id: string): ShareRow | undefined {
  const share = engine.db.first<ShareRow & { accountId: string }>(
    'SELECT * FROM shares WHERE id = ? AND revokedAt IS NULL AND expiresAt > ?',
    id,
    engine.clock.now(),
  );
  if (!share) return undefined;
  const publisher = lookUpRoom(engine, share.accountId)?.ownerId ?? share.accountId;
  return isShut(engine, publisher) ? undefined : share;
}

/** Checks a PIN. While a link is tired of wrong ones, the right one is not even looked at. */
export async function tryPin(
  { db, clock }: Engine,
  { id, pinHash }: ShareRow,
  pin: string,
): Promise<'right' | 'wrong' | 'tired'> {
  const now = clock.now();
  // Counted before the slow part, so that many tries at once gain nothing.
  const isCounted = db.run(
    `UPDATE shares SET pinTiredUntil = MAX(pinTiredUntil, ?) + ?
      WHERE id = ? AND pinTiredUntil <= ?`,
    now,
    TRY_LASTS,
    id,
    now + TRY_LASTS * (MOST_TRIES - 1),
  );
  if (isCounted === 0) return 'tired';
  const [salt = '', hash = ''] = (pinHash ?? '').split(':');
  const given = await hashPin(pin, Buffer.from(salt, 'hex'));
  if (!timingSafeEqual(given, Buffer.from(hash, 'hex'))) return 'wrong';
  db.run('UPDATE shares SET pinTiredUntil = pinTiredUntil - ? WHERE id = ?', TRY_LASTS, id);
  return 'right';
}
