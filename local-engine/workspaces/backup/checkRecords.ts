import type { Database } from '../../base/database/database';
import { asTemporaryError } from '../../base/database/databaseErrors';
import { listRowRanges } from '../../base/database/listRowRanges';
import { ApiError } from '../../base/http/apiError';
import { type Fields, type Input, isRecord } from '../../base/http/input';
import { isTimeZone } from '../../base/texts/timeZone';
import { checkBot } from '../bots/botSettings';
import { readModelGroup } from '../bots/modelGroups';
import { checkTrigger, checkWebhook } from '../routines/eventStart';
import { readSchedule } from '../routines/schedule';
import { readLimits } from '../settings/limits';
import { readSpendRules } from '../settings/spendRules';
import { checkConfig } from '../settings/storedConfig';
import { checkMessage, checkRunningCall } from '../threads/checkMessage';
import { checkThread } from '../threads/threadSettings';
import { checkSecret } from '../vault/login';
import { openVault } from '../vault/vault';
import { damagedBackup } from './archive';
import { connectionRecords, findValueCheck } from './connectionRecords';
import type { Corrections } from './corrections';
import { listColumns, listWorkspaceTables } from './snapshot';
import { StoredInput } from './storedInput';

type Check = (record: Input) => void;

const recordChecks: Record<string, Check> = {
  ...connectionRecords,
  bots: checkBot,
  threads: checkThread,
  messages: checkMessage,
  webhooks: checkWebhook,
  appTriggers: checkTrigger,
  secrets: checkSecret,
  modelGroups(group) {
    Object.assign(group.fields, readModelGroup(group));
  },
  limits: readLimits,
  spendRules(rules) {
    readSpendRules(rules, Object.keys(rules.record('bots').fields));
  },
};

const BATCH_SIZE = 500;

function parseRecord(text: string): Fields {
  const value: unknown = JSON.parse(text);
  if (!isRecord(value)) throw damagedBackup();
  return value;
}

/**
 * Parses, checks and rewrites a JSON column. `columns` are copied into the record: parts of the
 * engine read them there.
 */
function checkJson(
  copy: Database,
  { table, name, columns = [] }: { table: string; name: string; columns?: string[] },
  check: Check,
  report: Corrections,
): void {
  const selected = columns.map((column) => `, "${column}"`).join('');
  for (const range of listRowRanges(copy, table, BATCH_SIZE)) {
    const rows = copy.all<Fields & { rowId: number; json: string }>(
      `SELECT rowid AS rowId, "${name}" AS json${selected} FROM "${table}"
        WHERE rowid BETWEEN ? AND ? AND "${name}" IS NOT NULL`,
      ...range,
    );
    for (const { rowId, json, ...own } of rows) {
      const record = { ...parseRecord(json), ...own };
      check(new StoredInput(record, () => report.add(table, rowId)));
      const written = JSON.stringify(record);
      if (written !== json)
        copy.run(`UPDATE "${table}" SET "${name}" = ? WHERE rowid = ?`, written, rowId);
    }
  }
}

/** A routine with impossible values is paused until the user has looked at it. */
function checkRoutines(copy: Database, report: Corrections): void {
  const rows = copy.all<{ rowId: number; schedule: string; timeZone: string | null }>(
    'SELECT rowid AS rowId, schedule, timeZone FROM routines',
  );
  for (const { rowId, schedule, timeZone } of rows) {
    if (timeZone !== null && !isTimeZone(timeZone)) {
      copy.run('UPDATE routines SET timeZone = NULL WHERE rowid = ?', rowId);
      report.add('routines', rowId);
    }
    try {
      readSchedule(JSON.parse(schedule), Date.now());
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      report.add('routines', rowId);
    }
  }
  for (const rowId of report.list('routines'))
    copy.run('UPDATE routines SET isEnabled = 0, nextRunAt = NULL WHERE rowid = ?', rowId);
}

/** Bots read the vault before each answer, so a single wrong value would silence them all. */
function checkVaultValues(copy: Database, folder: string, report: Corrections): void {
  const vault = openVault(folder);
  const rows = copy.all<{ rowId: number; kind: string; name: string; sealed: string }>(
    'SELECT rowid AS rowId, kind, name, sealed FROM secrets',
  );
  for (const { rowId, kind, name, sealed } of rows) {
    const value = vault.decrypt(sealed);
    const check = findValueCheck(kind, name);
    if (!check) continue;
    const record = parseRecord(value);
    check(new StoredInput(record, () => report.add('secrets', rowId)));
    const written = JSON.stringify(record);
    if (written !== value)
      copy.run('UPDATE secrets SET sealed = ? WHERE rowid = ?', vault.encrypt(written), rowId);
  }
}

function checkAll(copy: Database, folder: string, report: Corrections): void {
  for (const table of listWorkspaceTables(copy)) {
    if (!listColumns(copy, table).some(({ name }) => name === 'record')) continue;
    const columns = table === 'messages' ? ['id', 'parentId'] : [];
    checkJson(copy, { table, name: 'record', columns }, recordChecks[table] ?? (() => {}), report);
  }
  checkJson(copy, { table: 'accounts', name: 'config' }, checkConfig, report);
  checkJson(copy, { table: 'turns', name: 'call' }, checkRunningCall, report);
  checkJson(copy, { table: 'imports', name: 'answer' }, () => {}, report);
  checkJson(copy, { table: 'routines', name: 'schedule' }, () => {}, report);
  // App triggers start with a new state, so that they do not report what has happened meanwhile.
  copy.exec('UPDATE appTriggers SET known = NULL');
  checkRoutines(copy, report);
  checkVaultValues(copy, folder, report);
}

/**
 * Checks every record of a backup and writes it anew, so that it holds no key twice: the
 * database would read the first one, and the engine the last. A record of the wrong form makes
 * the backup damaged. A single value that is not possible, such as a negative size, is corrected.
 */
export function checkRecords(copy: Database, folder: string, report: Corrections): void {
  try {
    checkAll(copy, folder, report);
  } catch (error) {
    // Refused by one of the checks, not JSON, or encrypted with another key.
    if (asTemporaryError(error)) throw error;
    throw damagedBackup();
  }
}
