/*
 * Stores what happens on a computer as JSON records in one table and reads them back for one
 * account and computer. The summary passes through `hideVaultValues` before it is written, so
 * reading needs no further step.
 */
import type { Workspace } from '../../context';
import { hideVaultValues } from '../../workspaces/vault/secrets';

export interface ComputerStep {
  actor: 'bot' | 'human' | 'system';
  action: string;
  summary: string;
}

/** Adds an entry to the permanent log of a computer. */
export function logComputerStep(w: Workspace, computerId: string, step: ComputerStep): void {
  // Values are hidden before the cut. The other way round, a value split at character 400 might no
  // longer be recognised.
  const summary = hideVaultValues(w, step.summary).slice(0, 400);
  // `summary` follows the spread, so it replaces the raw text of the step.
  w.db.run(
    'INSERT INTO computerSteps (accountId, computerId, record) VALUES (?, ?, ?)',
    w.accountId,
    computerId,
    JSON.stringify({ ...step, summary, at: w.clock.now() }),
  );
}

/** Returns the latest entries first. */
export const listComputerSteps = (w: Workspace, computerId: string, limit: number) =>
  w.db
    .all<{ id: number; record: string }>(
      `SELECT id, record FROM computerSteps WHERE accountId = ? AND computerId = ?
        ORDER BY id DESC LIMIT ?`,
      w.accountId,
      computerId,
      limit,
    )
    .map(({ id, record }) => ({ sensitive: false, ...JSON.parse(record), id: String(id) }));
