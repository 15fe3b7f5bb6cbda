import type { AppTrigger, AppTriggerInput } from '../../../src/engine/endpoints/automations';
import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Engine, Workspace } from '../../context';

export type { AppTrigger } from '../../../src/engine/endpoints/automations';

/** What an app tells when it is looked at. */
export interface Look {
  /** What is new since the last look, each in words. */
  happened: string[];
  /** What has to be handed in at the next look. */
  known: unknown;
  problem: string;
}

interface TriggerRow {
  id: string;
  accountId: string;
  botId: string;
  isEnabled: number;
  record: string;
  /** What the last look left; null before the first one that worked. */
  known: string | null;
}

const readTrigger = ({ id, botId, isEnabled, record }: TriggerRow): AppTrigger => ({
  id,
  botId,
  ...JSON.parse(record),
  enabled: isEnabled === 1,
});

export const listTriggers = (w: Workspace): AppTrigger[] =>
  w.db
    .all<TriggerRow>('SELECT * FROM appTriggers WHERE accountId = ? ORDER BY rowid', w.accountId)
    .map(readTrigger);

export function findTrigger(w: Workspace, id: string): AppTrigger {
  const trigger = listTriggers(w).find((one) => one.id === id);
  if (!trigger) throw notFound('app_trigger');
  return trigger;
}

const store = (known: unknown): string | null => JSON.stringify(known) ?? null;

/** A new trigger knows already what the first look has found. */
export function addTrigger(
  w: Workspace,
  { botId, ...facts }: AppTriggerInput,
  look: Look,
): AppTrigger {
  const id = newId();
  w.db.run(
    `INSERT INTO appTriggers (id, accountId, botId, isEnabled, record, known)
      VALUES (?, ?, ?, 1, ?, ?)`,
    id,
    w.accountId,
    botId,
    JSON.stringify({ ...facts, problem: look.problem }),
    store(look.known),
  );
  return findTrigger(w, id);
}

/** Whoever switches a trigger on looks first: what happened during the pause is over. */
export function switchTrigger(w: Workspace, id: string, look: Look | null): AppTrigger {
  w.db.run(
    'UPDATE appTriggers SET isEnabled = ?, known = ? WHERE id = ? AND accountId = ?',
    Number(look !== null),
    store(look?.known),
    id,
    w.accountId,
  );
  noteProblem(w, id, look?.problem ?? '');
  return findTrigger(w, id);
}

export function noteProblem(w: Workspace, id: string, problem: string): void {
  const sql = `UPDATE appTriggers SET record = json_set(record, '$.problem', ?) WHERE id = ?`;
  w.db.run(sql, problem, id);
}

/** The triggers that are on, with what they know. */
export const listWatching = (engine: Engine) =>
  engine.db
    .all<TriggerRow>('SELECT * FROM appTriggers WHERE isEnabled = 1')
    .map((row) => ({ trigger: readTrigger(row), accountId: row.accountId, known: row.known }));

/** Remembers what a look has found, unless the trigger was switched since. */
export function moveOn(w: Workspace, id: string, before: string | null, known: unknown): boolean {
  const sql = 'UPDATE appTriggers SET known = ? WHERE id = ? AND isEnabled = 1 AND known IS ?';
  return w.db.run(sql, store(known), id, before) > 0;
}
