import { Database } from '../../base/database/database';
import { holdsOnlyTexts, mendTexts } from '../../base/database/mendTexts';
import { migrate, versionOf } from '../../base/database/migrate';
import { versions } from '../../base/database/schema';
import { passingTrouble } from '../../base/database/trouble';
import { hideInArgs } from '../../base/hidden';
import { Refusal } from '../../base/http/refusal';
import { isOwnId } from '../../base/ids';
import type { MessageRecord } from '../../wire';
import { openSafe, type Safe } from '../safe/safe';
import { damagedBackup } from './archive';
import { type Contents, countContents } from './contents';
import { readSavedRooms } from './savedRooms';
import { columnsOf, databaseIn, listTables } from './snapshot';

/** A program that a server of the backup starts on this computer. */
interface Program {
  name: string;
  command: string;
}

const schemaOf = (db: Database): string =>
  JSON.stringify(
    db.all(`SELECT type, name, tbl_name, sql FROM sqlite_schema
      WHERE name NOT LIKE 'sqlite_%' ORDER BY type, name`),
  );

/** A view or a trigger of somebody else would be run by what the engine does with the data. */
function needOwnSchema(copy: Database): void {
  const version = versionOf(copy);
  if (version > versions.length) {
    const text = 'A newer version of Tolva has written this backup. Update Tolva first.';
    throw new Refusal(409, 'newer_backup', text);
  }
  const own = new Database(':memory:');
  try {
    migrate(own, { steps: versions.slice(0, version) });
    if (version < 1 || schemaOf(own) !== schemaOf(copy)) throw damagedBackup();
  } finally {
    own.close();
  }
}

/** One account, to which all belongs, and names that can mean nothing outside of it. */
function needOwnRows(copy: Database): void {
  const accounts = copy.all('SELECT id FROM accounts');
  const lost = copy.all('PRAGMA foreign_key_check');
  const hasForeignId = (table: string) =>
    copy.all<{ id: unknown }>(`SELECT id FROM "${table}"`).some(({ id }) => !isOwnId(id));
  if (accounts.length !== 1 || lost.length > 0 || tablesWithIds(copy).some(hasForeignId)) {
    throw damagedBackup();
  }
}

/** Those in which an id stands only once in the whole engine. */
export const tablesWithIds = (db: Database): string[] =>
  listTables(db).filter((table) => {
    const id = columnsOf(db, table).find(({ name }) => name === 'id');
    const isAlone = db.first(
      `SELECT 1 FROM pragma_index_list(?) AS list WHERE list."unique"
        AND (SELECT group_concat(name) FROM pragma_index_info(list.name)) = 'id'`,
      table,
    );
    return id?.type === 'TEXT' && isAlone !== undefined;
  });

/** How a server is reached lies in the safe. What cannot be read may be a program too. */
function readProgram(copy: Database, safe: Safe, name: string): Program | undefined {
  const sql = "SELECT sealed FROM secrets WHERE kind = 'mcp' AND name = ?";
  const row = copy.first<{ sealed: string }>(sql, `${name}.setup`);
  try {
    const { type, command, args } = JSON.parse(safe.open(row?.sealed ?? ''));
    if (type !== 'stdio') return undefined;
    return { name, command: [command, ...hideInArgs(args)].join(' ') };
  } catch {
    return { name, command: '' };
  }
}

/** Nothing that a backup brings runs on this computer before its user has switched it on. */
function switchOffPrograms(copy: Database, folder: string): Program[] {
  const safe = openSafe(folder);
  const programs = copy
    .all<{ name: string }>('SELECT name FROM mcpServers ORDER BY name')
    .flatMap(({ name }) => readProgram(copy, safe, name) ?? []);
  for (const { name } of programs) {
    const sql = "UPDATE mcpServers SET record = json_set(record, '$.enabled', json('false'))";
    copy.run(`${sql} WHERE name = ?`, name);
  }
  return programs;
}

/**
 * What somebody lends is theirs alone to allow. A yes that a backup names, or a wish that waits for one
 * and may have changed since it was asked, is worth nothing here.
 */
function endLentWishes(copy: Database): void {
  // Read as the engine reads them: a name can stand twice in a record, or in other letters.
  const rows = copy.all<{ seq: number; record: string }>(
    `SELECT seq, CAST(record AS TEXT) AS record FROM messages
      WHERE instr(CAST(record AS TEXT), 'lentCall') OR instr(CAST(record AS TEXT), 'ownerAsked')
        OR instr(CAST(record AS TEXT), '\\u00')`,
  );
  for (const { seq, record } of rows) {
    const { ownerAsked, ...message }: MessageRecord = JSON.parse(record);
    const { lentCall, ...card } = message.card ?? ownerAsked?.card ?? { title: '' };
    if (!ownerAsked && lentCall === undefined) continue;
    const ended = { ...message, card: { ...card, stopped: !card.answered } };
    copy.run('UPDATE messages SET record = ? WHERE seq = ?', JSON.stringify(ended), seq);
  }
  copy.exec(`DELETE FROM queue WHERE requestId IN (SELECT id FROM requests WHERE kind = 'owner');
    DELETE FROM requests WHERE kind = 'owner';`);
}

export interface Checked extends Contents {
  /** Null in backups that do not say it. */
  savedAt: number | null;
  /** Those that the backup would start on this computer. */
  programs: Program[];
}

const savedAtIn = (copy: Database): number | null =>
  Number(copy.first<{ value: string }>("SELECT value FROM meta WHERE key = 'savedAt'")?.value) ||
  null;

/** Makes a snapshot of any earlier version one of this version, and says what it holds. Whoever made
 * it may mean harm. */
export function checkSnapshot(folder: string): Checked {
  const copy = new Database(databaseIn(folder));
  try {
    copy.exec('PRAGMA trusted_schema = OFF; PRAGMA cell_size_check = ON');
    needOwnSchema(copy);
    if (copy.first<{ quick_check: string }>('PRAGMA quick_check(1)')?.quick_check !== 'ok') {
      throw damagedBackup();
    }
    migrate(copy);
    copy.transaction(() => mendTexts(copy));
    if (!holdsOnlyTexts(copy)) throw damagedBackup();
    needOwnRows(copy);
    readSavedRooms(copy);
    copy.transaction(() => endLentWishes(copy));
    const programs = switchOffPrograms(copy, folder);
    const { id } = copy.first<{ id: string }>('SELECT id FROM accounts') ?? { id: '' };
    return { ...countContents(copy, id), savedAt: savedAtIn(copy), programs };
  } finally {
    copy.close();
  }
}

export interface Report {
  contents?: Checked;
  refusal?: { status: number; code: string; message: string };
}

/** The same for another process. */
export function reportSnapshot(folder: string): string {
  let report: Report;
  try {
    report = { contents: checkSnapshot(folder) };
  } catch (error) {
    const refusal = error instanceof Refusal ? error : passingTrouble(error);
    if (!refusal) throw error;
    const { status, code, message } = refusal;
    report = { refusal: { status, code, message } };
  }
  return JSON.stringify(report);
}
