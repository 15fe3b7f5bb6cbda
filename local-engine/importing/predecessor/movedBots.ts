import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { listRoutines } from '../../homes/routines/routines';

/** A bot of the predecessor app on its way here, as the engine keeps it. */
export interface MovedBot {
  /** Where its data lay. */
  folder: string;
  folderId: string;
  /** Its id there. */
  sourceId: string;
  stage: 'imported_paused' | 'synced_delta' | 'active_in_tolva';
  mode?: 'exclusive' | 'parallel_both';
  /** Whether what it wrote down day by day came along. */
  hasDays: boolean;
  /** The keys of its routines there that are known here, so that none comes twice. */
  routines: string[];
  /** The routines here that begin only with the user's yes. */
  waiting: string[];
  syncedAt?: number;
  activatedAt?: number;
}

export function findMoved(w: Workspace, botId: string): MovedBot | null {
  const sql = `SELECT movedBots.record FROM movedBots JOIN bots ON bots.id = botId
    WHERE botId = ? AND accountId = ?`;
  const row = w.db.first<{ record: string }>(sql, botId, w.accountId);
  return row ? JSON.parse(row.record) : null;
}

export function needMoved(w: Workspace, botId: string): MovedBot {
  const moved = findMoved(w, botId);
  if (moved) return moved;
  throw new Refusal(404, 'SHADOW_STATE_MISSING', 'This bot has not been moved from Kova.');
}

export function saveMoved(w: Workspace, botId: string, moved: MovedBot): void {
  w.db.run(
    `INSERT INTO movedBots (botId, record) VALUES (?, ?)
      ON CONFLICT (botId) DO UPDATE SET record = excluded.record`,
    botId,
    JSON.stringify(moved),
  );
}

/** The folders from which bots have come, the latest first. */
export const foldersOfMoved = (w: Workspace): string[] =>
  w.db
    .all<{ folder: string }>(
      `SELECT movedBots.record ->> '$.folder' AS folder FROM movedBots JOIN bots ON bots.id = botId
        WHERE accountId = ? GROUP BY folder ORDER BY MAX(movedBots.rowid) DESC`,
      w.accountId,
    )
    .map(({ folder }) => folder);

/** As the page reads it. */
export function describeMoved(w: Workspace, moved: MovedBot) {
  const known = new Set(listRoutines(w).map(({ id }) => id));
  return {
    stage: moved.stage,
    source_platform: 'openkova_local',
    source_dir_hash: moved.folderId,
    source_bot_id: moved.sourceId,
    paused_routines_count: moved.waiting.filter((id) => known.has(id)).length,
    last_delta_sync_at: moved.syncedAt,
    activated_at: moved.activatedAt,
    confirmed_source_paused: moved.mode === 'exclusive' || undefined,
    mode: moved.mode,
  };
}
