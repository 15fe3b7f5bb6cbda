/*
 * Opens, finds and removes demos, the temporary workspaces in which a visitor tries a listed bot
 * without an account. A demo shares its id with its row in accounts, so the id alone leads to the
 * workspace and its bot. The browser holds a claim token while the database keeps just its hash,
 * and that token is later needed to claim the conversation. Each opening also sets off the removal
 * of demos past their lifetime.
 */
import { timingSafeEqual } from 'node:crypto';
import { runInSteps } from '../base/database/runInSteps';
import { ApiError, notFound } from '../base/http/apiError';
import { hashOf, newId, newToken } from '../base/ids';
import { type Engine, workspaceOf } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import { getNetwork, MAX_DEMO_TURNS, requireFreeDemo, startOfDemoDay } from './demoLimits';
import { lendListedBot } from './lendListedBot';
import { requireVisibleListing } from './listings';

export interface Demo {
  /** Also the id of the demo's workspace. */
  id: string;
  listingId: string;
  claimHash: string;
  turns: number;
  /**
   * Null until an account takes over the conversation; from then on openDemo no longer hands out
   * this demo.
   */
  claimedBy: string | null;
  imported: number;
}

/** How long a visitor can continue a demo or copy its conversation into an account. */
const DEMO_LIFETIME = 2 * 24 * 3600_000;

export interface Visitor {
  /** The id of the browser from its cookie. */
  id: string;
  address: string;
}

export function deleteDemoWorkspace({ db, turns }: Engine, id: string): void {
  db.run('DELETE FROM accounts WHERE id = ?', id);
  // Waits for the commit, so that a transaction that is rolled back does not stop a running
  // answer.
  db.afterCommit(() => turns.abortAccount(id));
}

/**
 * Yields after each demo, so runInSteps can spread a long clean-up over several steps. Age counts
 * from the opening, not from the last message.
 */
function* deleteOldDemos(engine: Engine): Generator<void> {
  const { db, clock } = engine;
  const sql = 'SELECT id FROM demos WHERE startedAt < ?';
  for (const { id } of db.all<{ id: string }>(sql, clock.now() - DEMO_LIFETIME)) {
    deleteDemoWorkspace(engine, id);
    db.run('DELETE FROM demos WHERE id = ?', id);
    yield;
  }
}

/**
 * Creates a small workspace in which a visitor tries a bot. On the same day, the same visitor
 * gets the same demo again.
 */
export function openDemo(engine: Engine, listingId: string, visitor: Visitor) {
  return engine.db.transaction(() => {
    const listing = requireVisibleListing(engine, listingId);
    engine.db.afterCommit(() => {
      runInSteps(engine.db, deleteOldDemos(engine)).catch(console.error);
    });
    const now = engine.clock.now();
    // Yesterday's demo is not reopened, though it can still be claimed until its two days are
    // over.
    const existing = engine.db.first<Demo>(
      `SELECT * FROM demos WHERE visitor = ? AND listingId = ? AND startedAt >= ?
        AND claimedBy IS NULL`,
      hashOf(visitor.id),
      listingId,
      startOfDemoDay(now),
    );
    // The old token cannot be read back from its hash, so reopening a demo issues a new one and
    // the earlier token stops working.
    const token = newToken();
    const [id, turns] = [existing?.id ?? newId(), existing?.turns ?? 0];
    if (existing) engine.db.run('UPDATE demos SET claimHash = ? WHERE id = ?', hashOf(token), id);
    else {
      const address = hashOf(getNetwork(visitor.address));
      // The limits apply to new demos, so a visitor who returns to today's demo is let in even
      // when they are reached.
      requireFreeDemo(engine, address, listingId);
      // The account has to exist before the bot can be lent to its workspace.
      engine.db.run('INSERT INTO accounts (id, createdAt) VALUES (?, ?)', id, now);
      engine.db.run(
        `INSERT INTO demos (id, listingId, claimHash, visitor, address, startedAt)
          VALUES (?, ?, ?, ?, ?, ?)`,
        ...[id, listingId, hashOf(token), hashOf(visitor.id), address, now],
      );
      lendListedBot(workspaceOf(engine, id), listing, 'demo');
    }
    return { id, token, turns, most: MAX_DEMO_TURNS };
  });
}

export function requireDemo({ db }: Pick<Engine, 'db'>, id: string): Demo {
  const demo = db.first<Demo>('SELECT * FROM demos WHERE id = ?', id);
  if (!demo) throw notFound('demo');
  return demo;
}

export function requireClaimToken({ claimHash }: Demo, token: string): void {
  // timingSafeEqual throws on buffers of different lengths; comparing two hashes keeps the lengths
  // equal whatever token is sent.
  if (timingSafeEqual(Buffer.from(claimHash), Buffer.from(hashOf(token)))) return;
  throw new ApiError(403, 'wrong_claim', 'This demo belongs to another visitor.');
}

export function requireDemoBot(engine: Engine, { id }: Demo) {
  const w = workspaceOf(engine, id);
  const row = engine.db.first<{ id: string }>('SELECT id FROM bots WHERE accountId = ?', id);
  if (!row) throw notFound('demo');
  const { threadId } = requireBot(w, row.id);
  return { w, botId: row.id, threadId };
}
