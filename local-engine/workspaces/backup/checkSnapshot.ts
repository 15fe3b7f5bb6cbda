import { collapseText } from '../../../src/engine/migration/text';
import { Database } from '../../base/database/database';
import { asTemporaryError } from '../../base/database/databaseErrors';
import { migrate } from '../../base/database/migrate';
import { hasOnlyValidTexts, repairTexts } from '../../base/database/repairTexts';
import { ApiError } from '../../base/http/apiError';
import { isGeneratedId, isValidId } from '../../base/ids';
import type { WorkspaceData } from '../../context';
import type { findLocalAccess } from '../../integrations/settings/localAccess';
import type { MessageRecord } from '../../wire';
import { type BotSettings, withCleanName } from '../bots/bots';
import { describeEndedOwnerRequest } from '../threads/userRequests';
import { openVault } from '../vault/vault';
import { damagedBackup } from './archive';
import { checkColumns } from './checkColumns';
import { checkRecords } from './checkRecords';
import { copyRows } from './copyRows';
import { type Correction, Corrections } from './corrections';
import { countContents, type WorkspaceContents } from './countContents';
import { readSavedRooms } from './savedRooms';
import { databasePathIn, listColumns, listWorkspaceTables } from './snapshot';

/**
 * Throws unless all rows belong to one account and every id has a valid form: ids become file
 * names.
 */
function requireValidRows(copy: Database): void {
  const accounts = copy.all('SELECT id FROM accounts');
  const violations = copy.all('PRAGMA foreign_key_check');
  // A disk can take "A1" and "a1" for one name, and SQLite "a1-journal" for a part of "a1".
  const hasForeignId = (table: string) => {
    const isExpected = /^(?:bots|files)$/.test(table) ? isGeneratedId : isValidId;
    return copy.all<{ id: unknown }>(`SELECT id FROM "${table}"`).some(({ id }) => !isExpected(id));
  };
  if (
    accounts.length !== 1 ||
    violations.length > 0 ||
    listTablesWithUniqueIds(copy).some(hasForeignId)
  ) {
    throw damagedBackup();
  }
}

/** The tables whose `id` is unique in the whole engine, not only within an account. */
export const listTablesWithUniqueIds = (db: Database): string[] =>
  listWorkspaceTables(db).filter((table) => {
    const id = listColumns(db, table).find(({ name }) => name === 'id');
    const uniqueIndex = db.first(
      `SELECT 1 FROM pragma_index_list(?) AS list WHERE list."unique"
        AND (SELECT group_concat(name) FROM pragma_index_info(list.name)) = 'id'`,
      table,
    );
    return id?.type === 'TEXT' && uniqueIndex !== undefined;
  });

/**
 * Closes all requests to the owners of lent bots. A backup may have been edited, so neither an
 * approval in it nor a request that waits for one can be trusted.
 */
function closeLentRequests(copy: Database): void {
  // SQL only preselects the rows. `JSON.parse` decides what a record says, as in the rest of the
  // engine: with duplicate or escaped keys the JSON functions of SQL can give another result.
  const rows = copy.all<{ seq: number; record: string }>(
    `SELECT seq, CAST(record AS TEXT) AS record FROM messages
      WHERE instr(CAST(record AS TEXT), 'lentCall') OR instr(CAST(record AS TEXT), 'ownerAsked')
        OR instr(CAST(record AS TEXT), '\\u00')`,
  );
  for (const { seq, record } of rows) {
    const { ownerAsked, ...message }: MessageRecord = JSON.parse(record);
    const { lentCall, ...card } = message.card ?? ownerAsked?.card ?? { title: '' };
    if (!ownerAsked && lentCall === undefined) continue;
    const wording = message.card ? message.wording : describeEndedOwnerRequest(card);
    const closed = { ...message, wording, card: { ...card, stopped: !card.answered } };
    copy.run('UPDATE messages SET record = ? WHERE seq = ?', JSON.stringify(closed), seq);
  }
  copy.exec(`DELETE FROM queue WHERE requestId IN (SELECT id FROM requests WHERE kind = 'owner');
    DELETE FROM requests WHERE kind = 'owner';`);
}

/** Bots and chats get the names that they would have if a person had typed them. */
function cleanNames(copy: Database): void {
  const bots = copy.all<{ id: string; record: string }>('SELECT id, record FROM bots');
  for (const { id, record } of bots) {
    const settings: BotSettings | null = JSON.parse(record);
    if (typeof settings?.name !== 'string' || typeof (settings.title ?? '') !== 'string')
      throw damagedBackup();
    const cleaned = JSON.stringify(withCleanName(settings));
    if (cleaned !== record) copy.run('UPDATE bots SET record = ? WHERE id = ?', cleaned, id);
  }
  const threads = copy.all<{ id: string; title: string }>('SELECT id, title FROM threads');
  for (const { id, title } of threads) {
    const cleaned = collapseText(title);
    if (cleaned !== title) copy.run('UPDATE threads SET title = ? WHERE id = ?', cleaned, id);
  }
}

export interface CheckedBackup extends WorkspaceContents {
  /** Null in backups that do not contain it. */
  savedAt: number | null;
  /** Entries with values that are not possible, which the restore corrects. */
  corrections: Correction[];
}

const readSavedAt = (copy: Database): number | null =>
  Number(copy.first<{ value: string }>("SELECT value FROM meta WHERE key = 'savedAt'")?.value) ||
  null;

const readAccountId = (copy: Database): string =>
  copy.first<{ id: string }>('SELECT id FROM accounts')?.id ?? '';

/** Checks all rows of a migrated snapshot, and corrects single values that are not possible. */
export function checkContents(copy: Database, folder: string): Corrections {
  const corrections = new Corrections();
  requireValidRows(copy);
  readSavedRooms(copy);
  checkColumns(copy, folder, corrections);
  checkRecords(copy, folder, corrections);
  closeLentRequests(copy);
  cleanNames(copy);
  return corrections;
}

/**
 * Checks a snapshot, migrates it to the current version and returns what it holds. The snapshot
 * is untrusted input.
 */
export async function checkSnapshot(folder: string): Promise<CheckedBackup> {
  await copyRows(folder);
  const copy = new Database(databasePathIn(folder));
  try {
    migrate(copy);
    copy.transaction(() => repairTexts(copy));
    if (!hasOnlyValidTexts(copy)) throw damagedBackup();
    const corrections = copy.transaction(() => checkContents(copy, folder));
    return {
      ...countContents(copy, readAccountId(copy)),
      savedAt: readSavedAt(copy),
      corrections: corrections.describe(copy),
    };
  } finally {
    copy.close();
  }
}

type FindLocalAccess = typeof findLocalAccess;

async function readLocalAccess(folder: string, find: FindLocalAccess) {
  const copy = new Database(databasePathIn(folder));
  try {
    const data: WorkspaceData = {
      db: copy,
      vault: openVault(folder),
      accountId: readAccountId(copy),
    };
    return await find(data);
  } finally {
    copy.close();
  }
}

export interface SnapshotReport {
  contents?: CheckedBackup & Awaited<ReturnType<FindLocalAccess>>;
  refusal?: { status: number; code: string; message: string };
}

/**
 * Like `checkSnapshot`, but returns the result or the error as JSON, for use in a separate
 * process. `find` lists what the backup would open on this computer.
 */
export async function reportSnapshot(folder: string, find: FindLocalAccess): Promise<string> {
  let report: SnapshotReport;
  try {
    const contents = await checkSnapshot(folder);
    report = { contents: { ...contents, ...(await readLocalAccess(folder, find)) } };
  } catch (error) {
    const refusal = error instanceof ApiError ? error : asTemporaryError(error);
    if (!refusal) throw error;
    const { status, code, message } = refusal;
    report = { refusal: { status, code, message } };
  }
  return JSON.stringify(report);
}
