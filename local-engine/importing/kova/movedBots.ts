import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { listRoutines } from '../../workspaces/routines/routines';

/** The stored state of a bot that was moved from Kova, Tolva's predecessor. */
export interface MovedBot {
  /** The data folder of Kova. */
  folder: string;
  folderId: string;
  /** The id of the bot in Kova. */
  sourceId: string;
  stage: 'imported_paused' | 'synced_delta' | 'active_in_tolva';
  mode?: 'exclusive' | 'parallel_both';
  /** Whether the bot's daily logs were moved too. */
  hasDays: boolean;
  /** The routines in Tolva that stay paused until the user activates them. */
  waiting: string[];
  syncedAt?: number;
  activatedAt?: number;
  /**
   * The latest move. It is repeated if its response was lost. Bots that an earlier version has moved
   * have none, and it is not known which memories and links to other bots they have received.
   */
  lastMove?: { id: string; savedCards: number };
  /** The links to other moved bots that were added to the team memory. */
  links?: string[];
  /** The ids of the items from Kova's vault that the bot has received. */
  vaultItems?: string[];
}

export function findMovedBot(w: Workspace, botId: string): MovedBot | null {
  const sql = `SELECT movedBots.record FROM movedBots JOIN bots ON bots.id = botId
    WHERE botId = ? AND accountId = ?`;
  const row = w.db.first<{ record: string }>(sql, botId, w.accountId);
  return row ? JSON.parse(row.record) : null;
}

export const listMovedBots = (w: Workspace): Map<string, MovedBot> =>
  new Map(
    w.db
      .all<{ botId: string; record: string }>(
        `SELECT botId, movedBots.record FROM movedBots JOIN bots ON bots.id = botId
          WHERE accountId = ?`,
        w.accountId,
      )
      .map(({ botId, record }) => [botId, JSON.parse(record)]),
  );

export function requireMovedBot(w: Workspace, botId: string): MovedBot {
  const moved = findMovedBot(w, botId);
  if (moved) return moved;
  throw new ApiError(404, 'SHADOW_STATE_MISSING', 'This bot has not been moved from Kova.');
}

export function saveMovedBot(w: Workspace, botId: string, moved: MovedBot): void {
  w.db.run(
    `INSERT INTO movedBots (botId, record) VALUES (?, ?)
      ON CONFLICT (botId) DO UPDATE SET record = excluded.record`,
    botId,
    JSON.stringify(moved),
  );
}

/** Notes that a new routine stays paused until the user activates the routines of its bot again. */
export function addWaitingRoutine(w: Workspace, botId: string, id: string): void {
  const moved = requireMovedBot(w, botId);
  const stage = moved.stage === 'active_in_tolva' ? 'imported_paused' : moved.stage;
  saveMovedBot(w, botId, { ...moved, stage, waiting: [...moved.waiting, id] });
}

/** Returns the folders from which bots have moved, the latest first. */
export const listSourceFolders = (w: Workspace): string[] =>
  w.db
    .all<{ folder: string }>(
      `SELECT movedBots.record ->> '$.folder' AS folder FROM movedBots JOIN bots ON bots.id = botId
        WHERE accountId = ? GROUP BY folder ORDER BY MAX(movedBots.rowid) DESC`,
      w.accountId,
    )
    .map(({ folder }) => folder);

/** Returns the state of the move in the form that the client reads. */
export function describeMovedBot(w: Workspace, moved: MovedBot) {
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
