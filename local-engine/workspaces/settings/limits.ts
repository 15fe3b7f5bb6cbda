import type { ServerLimitValues } from '../../../src/engine/records/providerTypes';
import { SERVER_LIMIT_DEFAULTS } from '../../../src/engine/records/serverLimitDefaults';
import type { Database } from '../../base/database/database';
import { readRecord } from '../../base/database/readRecord';
import { ApiError } from '../../base/http/apiError';
import type { Input } from '../../base/http/input';
import type { Workspace } from '../../context';
import { findRoom } from '../rooms';
import { readSentFields } from './settingsInput';

export type Limits = ServerLimitValues;

interface LimitsRow {
  accountId: string;
  record: string;
}

/** Loads the limits of all accounts. Later changes take effect when the engine starts again. */
export const loadLimits = (db: Database): Map<string, Partial<Limits>> =>
  new Map(
    db
      .all<LimitsRow>('SELECT accountId, record FROM limits')
      .map(({ accountId, record }) => [accountId, readRecord(record)]),
  );

/** A room has the limits of its owner. */
export const getLimits = (w: Workspace): Limits => ({
  ...SERVER_LIMIT_DEFAULTS,
  ...w.limits.get(findRoom(w, w.accountId)?.ownerId ?? w.accountId),
});

/**
 * Returns the limits as they are stored, including changes that take effect only at the next
 * start.
 */
export function readStoredLimits(w: Workspace): Partial<Limits> {
  const sql = 'SELECT record FROM limits WHERE accountId = ?';
  const row = w.db.first<{ record: string }>(sql, w.accountId);
  return row ? readRecord(row.record) : {};
}

/** Reads the limits that a person can change. */
export function readLimits(input: Input): Partial<Limits> {
  const count = (field: string): number => {
    const value = input.number(field, 1);
    if (Number.isInteger(value)) return value;
    return input.correct(field, 'must be a whole number', Math.ceil(value));
  };
  return readSentFields<Limits>(input, {
    maxBots: count,
    excludeArchivedBots: (field) => input.flag(field),
    fileStorageGb: count,
    maxFileSizeMb: count,
    maxMcpServers: count,
    maxSections: count,
    maxRunningTurns: count,
  });
}

export function saveLimits(w: Workspace, change: Partial<Limits>): void {
  w.db.run(
    `INSERT INTO limits (accountId, record) VALUES (?, ?)
      ON CONFLICT (accountId) DO UPDATE SET record = excluded.record`,
    w.accountId,
    JSON.stringify({ ...readStoredLimits(w), ...change }),
  );
}

const limitErrors = {
  maxBots: ['too_many_bots', 'bots'],
  maxSections: ['too_many_folders', 'folders'],
  maxMcpServers: ['too_many_mcp_servers', 'MCP servers'],
} as const;

/**
 * Throws if the workspace has no room for another item. `count` is the number of existing items.
 */
export function requireBelowLimit(
  w: Workspace,
  limit: keyof typeof limitErrors,
  count: number,
): void {
  const max = getLimits(w)[limit];
  if (count < max) return;
  const [code, things] = limitErrors[limit];
  const text = `There is room for ${max} ${things}. Remove one, or raise it under “Limits”.`;
  throw new ApiError(409, code, text);
}
