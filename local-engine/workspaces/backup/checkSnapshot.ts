import { Database } from '../../base/database/database';
import { asTemporaryError } from '../../base/database/databaseErrors';
import { migrate, readSchemaVersion } from '../../base/database/migrate';
import { migrations } from '../../base/database/migrations';
import { hasOnlyValidTexts, repairTexts } from '../../base/database/repairTexts';
import { ApiError } from '../../base/http/apiError';
import { isValidId } from '../../base/ids';
import { maskArgs } from '../../base/maskSecrets';
import type { MessageRecord } from '../../wire';
import { openVault, type Vault } from '../vault/vault';
import { damagedBackup } from './archive';
import { countContents, type WorkspaceContents } from './countContents';
import { readSavedRooms } from './savedRooms';
import { databasePathIn, listColumns, listWorkspaceTables } from './snapshot';

/** A local MCP server of the backup, which the engine would start as a program on this computer. */
interface Program {
  name: string;
  command: string;
}

const schemaOf = (db: Database): string =>
  JSON.stringify(
    db.all(`SELECT type, name, tbl_name, sql FROM sqlite_schema
      WHERE name NOT LIKE 'sqlite_%' ORDER BY type, name`),
  );

/**
 * Throws if the schema differs from the engine's own. An added view or trigger would run while
 * the engine works with the data.
 */
function requireKnownSchema(copy: Database): void {
  const version = readSchemaVersion(copy);
  if (version > migrations.length) {
    const text = 'A newer version of Tolva has written this backup. Update Tolva first.';
    throw new ApiError(409, 'newer_backup', text);
  }
  const expected = new Database(':memory:');
  try {
    migrate(expected, { steps: migrations.slice(0, version) });
    if (version < 1 || schemaOf(expected) !== schemaOf(copy)) throw damagedBackup();
  } finally {
    expected.close();
  }
}

/**
 * Throws unless all rows belong to one account and every id has a valid form: ids become file
 * names.
 */
function requireValidRows(copy: Database): void {
  const accounts = copy.all('SELECT id FROM accounts');
  const violations = copy.all('PRAGMA foreign_key_check');
  const hasForeignId = (table: string) =>
    copy.all<{ id: unknown }>(`SELECT id FROM "${table}"`).some(({ id }) => !isValidId(id));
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
 * The vault holds the address or command of a server. A setup that cannot be read is treated as a
 * program.
 */
function readProgram(copy: Database, vault: Vault, name: string): Program | undefined {
  const sql = "SELECT sealed FROM secrets WHERE kind = 'mcp' AND name = ?";
  const row = copy.first<{ sealed: string }>(sql, `${name}.setup`);
  try {
    const { type, command, args } = JSON.parse(vault.decrypt(row?.sealed ?? ''));
    if (type !== 'stdio') return undefined;
    return { name, command: [command, ...maskArgs(args)].join(' ') };
  } catch {
    return { name, command: '' };
  }
}

/** Disables the MCP servers that would run on this computer, until the user enables them. */
function disablePrograms(copy: Database, folder: string): Program[] {
  const vault = openVault(folder);
  const programs = copy
    .all<{ name: string }>('SELECT name FROM mcpServers ORDER BY name')
    .flatMap(({ name }) => readProgram(copy, vault, name) ?? []);
  for (const { name } of programs) {
    const sql = "UPDATE mcpServers SET record = json_set(record, '$.enabled', json('false'))";
    copy.run(`${sql} WHERE name = ?`, name);
  }
  return programs;
}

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
    const closed = { ...message, card: { ...card, stopped: !card.answered } };
    copy.run('UPDATE messages SET record = ? WHERE seq = ?', JSON.stringify(closed), seq);
  }
  copy.exec(`DELETE FROM queue WHERE requestId IN (SELECT id FROM requests WHERE kind = 'owner');
    DELETE FROM requests WHERE kind = 'owner';`);
}

export interface CheckedBackup extends WorkspaceContents {
  /** Null in backups that do not contain it. */
  savedAt: number | null;
  /** The MCP servers that were disabled, because they would run on this computer. */
  programs: Program[];
}

const readSavedAt = (copy: Database): number | null =>
  Number(copy.first<{ value: string }>("SELECT value FROM meta WHERE key = 'savedAt'")?.value) ||
  null;

/**
 * Checks a snapshot, migrates it to the current version and returns what it holds. The snapshot
 * is untrusted input.
 */
export function checkSnapshot(folder: string): CheckedBackup {
  const copy = new Database(databasePathIn(folder));
  try {
    copy.exec('PRAGMA trusted_schema = OFF; PRAGMA cell_size_check = ON');
    requireKnownSchema(copy);
    if (copy.first<{ quick_check: string }>('PRAGMA quick_check(1)')?.quick_check !== 'ok') {
      throw damagedBackup();
    }
    migrate(copy);
    copy.transaction(() => repairTexts(copy));
    if (!hasOnlyValidTexts(copy)) throw damagedBackup();
    requireValidRows(copy);
    readSavedRooms(copy);
    copy.transaction(() => closeLentRequests(copy));
    const programs = disablePrograms(copy, folder);
    const { id } = copy.first<{ id: string }>('SELECT id FROM accounts') ?? { id: '' };
    return { ...countContents(copy, id), savedAt: readSavedAt(copy), programs };
  } finally {
    copy.close();
  }
}

export interface SnapshotReport {
  contents?: CheckedBackup;
  refusal?: { status: number; code: string; message: string };
}

/**
 * Like `checkSnapshot`, but returns the result or the error as JSON, for use in a separate
 * process.
 */
export function reportSnapshot(folder: string): string {
  let report: SnapshotReport;
  try {
    report = { contents: checkSnapshot(folder) };
  } catch (error) {
    const refusal = error instanceof ApiError ? error : asTemporaryError(error);
    if (!refusal) throw error;
    const { status, code, message } = refusal;
    report = { refusal: { status, code, message } };
  }
  return JSON.stringify(report);
}
