import { timingSafeEqual } from 'node:crypto';
import { notFound, Refusal } from '../base/http/refusal';
import { hashOf, newId, newToken } from '../base/ids';
import { type Engine, workspaceOf } from '../context';
import { findBot } from '../homes/bots/bots';
import { MOST_TURNS, needFreeDemo, networkOf, startOfDemoDay } from './demoLimits';
import { lend } from './lend';
import { findListing } from './listings';

export interface Demo {
  /** Also that of its home. */
  id: string;
  listingId: string;
  claimHash: string;
  turns: number;
  claimedBy: string | null;
  imported: number;
}

/** So long a visitor may come back and keep the conversation. */
const KEPT = 2 * 24 * 3600_000;

export interface Visitor {
  /** The browser, as its cookie names it. */
  id: string;
  address: string;
}

export function dropHome({ db, turns }: Engine, id: string): void {
  db.run('DELETE FROM accounts WHERE id = ?', id);
  db.afterCommit(() => turns.forget(id));
}

/** A demo goes after a while with all that was said in it. */
function dropOld(engine: Engine): void {
  const { db, clock } = engine;
  const sql = 'SELECT id FROM demos WHERE startedAt < ?';
  for (const { id } of db.all<{ id: string }>(sql, clock.now() - KEPT)) {
    dropHome(engine, id);
    db.run('DELETE FROM demos WHERE id = ?', id);
  }
}

/** Opens a small home in which a visitor tries a bot. The same visitor has one a day for each bot. */
export function openDemo(engine: Engine, listingId: string, visitor: Visitor) {
  return engine.db.transaction(() => {
    const listing = findListing(engine, listingId);
    dropOld(engine);
    const now = engine.clock.now();
    const known = engine.db.first<Demo>(
      `SELECT * FROM demos WHERE visitor = ? AND listingId = ? AND startedAt >= ?
        AND claimedBy IS NULL`,
      hashOf(visitor.id),
      listingId,
      startOfDemoDay(now),
    );
    const token = newToken();
    const [id, turns] = [known?.id ?? newId(), known?.turns ?? 0];
    if (known) engine.db.run('UPDATE demos SET claimHash = ? WHERE id = ?', hashOf(token), id);
    else {
      const address = hashOf(networkOf(visitor.address));
      needFreeDemo(engine, address, listingId);
      engine.db.run('INSERT INTO accounts (id, createdAt) VALUES (?, ?)', id, now);
      engine.db.run(
        `INSERT INTO demos (id, listingId, claimHash, visitor, address, startedAt)
          VALUES (?, ?, ?, ?, ?, ?)`,
        ...[id, listingId, hashOf(token), hashOf(visitor.id), address, now],
      );
      lend(workspaceOf(engine, id), listing, 'demo');
    }
    return { id, token, turns, most: MOST_TURNS };
  });
}

export function findDemo({ db }: Pick<Engine, 'db'>, id: string): Demo {
  const demo = db.first<Demo>('SELECT * FROM demos WHERE id = ?', id);
  if (!demo) throw notFound('demo');
  return demo;
}

export function needClaim({ claimHash }: Demo, token: string): void {
  if (timingSafeEqual(Buffer.from(claimHash), Buffer.from(hashOf(token)))) return;
  throw new Refusal(403, 'wrong_claim', 'This demo belongs to another visitor.');
}

/** The bot in the home of a demo, and where it speaks. */
export function placeOf(engine: Engine, { id }: Demo) {
  const w = workspaceOf(engine, id);
  const row = engine.db.first<{ id: string }>('SELECT id FROM bots WHERE accountId = ?', id);
  if (!row) throw notFound('demo');
  const { threadId } = findBot(w, row.id);
  return { w, botId: row.id, threadId };
}
