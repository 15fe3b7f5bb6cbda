import { isDeepStrictEqual } from 'node:util';
import type { AppTrigger, AppTriggerInput } from '../../../src/engine/endpoints/automations';
import { notFound } from '../../base/http/apiError';
import { asFields } from '../../base/http/input';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';

export type { AppTrigger } from '../../../src/engine/endpoints/automations';

/** The result of asking a connected app for new events. */
export interface PollResult {
  /** A description of each event since the last poll. */
  events: string[];
  /** State that the next poll needs to recognise new events. */
  known: unknown;
  problem: string;
  /** The services and mailboxes that no longer accept the sign-in. */
  refusedBy?: string[];
}

export interface TriggerRow {
  id: string;
  accountId: string;
  botId: string;
  isEnabled: number;
  record: string;
  /** The `known` state of the last successful poll; null before the first one. */
  known: string | null;
}

export const parseTrigger = ({ id, botId, isEnabled, record }: TriggerRow): AppTrigger => ({
  ...JSON.parse(record),
  id,
  botId,
  enabled: isEnabled === 1,
});

export const listTriggers = (w: Workspace): AppTrigger[] =>
  w.db
    .all<TriggerRow>('SELECT * FROM appTriggers WHERE accountId = ? ORDER BY rowid', w.accountId)
    .map(parseTrigger);

export function requireTrigger(w: Workspace, id: string): AppTrigger {
  const trigger = listTriggers(w).find((one) => one.id === id);
  if (!trigger) throw notFound('app_trigger');
  return trigger;
}

const toJson = (known: unknown): string | null => JSON.stringify(known) ?? null;

/** A new trigger starts with the state of a first poll, so that it does not report old events. */
export function addTrigger(
  w: Workspace,
  { botId, ...fields }: AppTriggerInput,
  result: PollResult,
): AppTrigger {
  const id = newId();
  w.db.run(
    `INSERT INTO appTriggers (id, accountId, botId, isEnabled, record, known)
      VALUES (?, ?, ?, 1, ?, ?)`,
    id,
    w.accountId,
    botId,
    JSON.stringify({ ...fields, problem: result.problem }),
    toJson(result.known),
  );
  return requireTrigger(w, id);
}

/**
 * Disables the trigger if `result` is null. To enable it, pass the result of a new poll, so that
 * events from the pause are not reported.
 */
export function setTriggerEnabled(w: Workspace, id: string, result: PollResult | null): AppTrigger {
  w.db.run(
    'UPDATE appTriggers SET isEnabled = ?, known = ? WHERE id = ? AND accountId = ?',
    Number(result !== null),
    toJson(result?.known),
    id,
    w.accountId,
  );
  saveTriggerProblem(w, id, result?.problem ?? '');
  return requireTrigger(w, id);
}

export function saveTriggerProblem(w: Workspace, id: string, problem: string): void {
  const sql = `UPDATE appTriggers SET record = json_set(record, '$.problem', ?)
    WHERE id = ? AND accountId = ?`;
  w.db.run(sql, problem, id, w.accountId);
}

/** Disables a trigger without reading its record. */
export const pauseTrigger = ({ db, accountId }: Workspace, id: string): number =>
  db.run(
    'UPDATE appTriggers SET isEnabled = 0, known = NULL WHERE id = ? AND accountId = ?',
    id,
    accountId,
  );

/** Makes the next poll only record the current state, so that earlier events start nothing. */
export const forgetTriggerState = ({ db, accountId }: Workspace, id: string): number =>
  db.run('UPDATE appTriggers SET known = NULL WHERE id = ? AND accountId = ?', id, accountId);

/**
 * Stores the state after a poll. Mailboxes are polled independently, and each has its own key there.
 * Returns false if the trigger was disabled or what the poll has changed is no longer as it was
 * before the poll.
 */
export function saveTriggerState(
  w: Workspace,
  id: string,
  before: unknown,
  known: unknown,
): boolean {
  const [old, changes] = [asFields(before), asFields(known)];
  return w.db.transaction(() => {
    const row = w.db.first<Pick<TriggerRow, 'known'>>(
      'SELECT known FROM appTriggers WHERE id = ? AND accountId = ? AND isEnabled = 1',
      id,
      w.accountId,
    );
    if (!row) return false;
    const current = asFields(JSON.parse(row.known ?? 'null'));
    const isSame = (key: string) => isDeepStrictEqual(current[key], old[key]);
    if (!Object.keys(changes).every(isSame)) return false;
    const sql = 'UPDATE appTriggers SET known = ? WHERE id = ?';
    w.db.run(sql, toJson({ ...current, ...changes }), id);
    return true;
  });
}
