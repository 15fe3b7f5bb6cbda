import type { ServerLimitValues } from '../../../src/engine/records/providerTypes';
import { SERVER_LIMIT_DEFAULTS } from '../../../src/engine/records/usualLimits';
import type { Database } from '../../base/database/database';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { lookUpRoom } from '../rooms';

/** What a workspace may hold and do at once. */
export type Limits = ServerLimitValues;

interface LimitsRow {
  accountId: string;
  record: string;
}

/** What every account had set when the engine started: that holds until it starts again. */
export const openLimits = (db: Database): Map<string, Partial<Limits>> =>
  new Map(
    db
      .all<LimitsRow>('SELECT accountId, record FROM limits')
      .map(({ accountId, record }) => [accountId, JSON.parse(record)]),
  );

/** Those of a room are its owner's: nobody else could change them. */
export const limitsOf = (w: Workspace): Limits => ({
  ...SERVER_LIMIT_DEFAULTS,
  ...w.limits.get(lookUpRoom(w, w.accountId)?.ownerId ?? w.accountId),
});

/** What is set, whether it holds already or from the next start on. */
export function readSetLimits(w: Workspace): Partial<Limits> {
  const sql = 'SELECT record FROM limits WHERE accountId = ?';
  const row = w.db.first<{ record: string }>(sql, w.accountId);
  return row ? JSON.parse(row.record) : {};
}

export function setLimits(w: Workspace, change: Partial<Limits>): void {
  w.db.run(
    `INSERT INTO limits (accountId, record) VALUES (?, ?)
      ON CONFLICT (accountId) DO UPDATE SET record = excluded.record`,
    w.accountId,
    JSON.stringify({ ...readSetLimits(w), ...change }),
  );
}

const full = {
  maxBots: ['too_many_bots', 'bots'],
  maxSections: ['too_many_folders', 'folders'],
  maxMcpServers: ['too_many_mcp_servers', 'MCP servers'],
} as const;

/** Refuses one more where there are `count` already. */
export function needRoomFor(w: Workspace, limit: keyof typeof full, count: number): void {
  const most = limitsOf(w)[limit];
  if (count < most) return;
  const [code, things] = full[limit];
  const text = `There is room for ${most} ${things}. Remove one, or raise it under “Limits”.`;
  throw new Refusal(409, code, text);
}
