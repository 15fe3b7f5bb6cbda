/*
 * Keeps a log of steps per account and computer, one row each with its details as JSON, and reads
 * it back up to a limit. The row's number, as text, becomes the step's id, and the workspace clock
 * gives its time.
 */
import type { Workspace } from '../../context';
import { hideVaultValues } from '../../homes/safe/secrets';

export interface Step {
  actor: 'bot' | 'human' | 'system';
  action: string;
  summary: string;
}

/** Writes down what was done on a computer. Nothing takes it away again. */
export function noteStep(w: Workspace, computerId: string, step: Step): void {
  // Values are hidden before the cut: a secret that crossed the 400th character would otherwise be
  // split and might no longer be recognised.
  const summary = hideVaultValues(w, step.summary).slice(0, 400);
  w.db.run(
    'INSERT INTO computerSteps (accountId, computerId, record) VALUES (?, ?, ?)',
    w.accountId,
    computerId,
    JSON.stringify({ ...step, summary, at: w.clock.now() }),
  );
}

/** The latest first. */
export const listSteps = (w: Workspace, computerId: string, limit: number) =>
  w.db
    .all<{ id: number; record: string }>(
      `SELECT id, record FROM computerSteps WHERE accountId = ? AND computerId = ?
        ORDER BY id DESC LIMIT ?`,
      w.accountId,
      computerId,
      limit,
    )
    .map(({ id, record }) => ({ id: String(id), sensitive: false, ...JSON.parse(record) }));
