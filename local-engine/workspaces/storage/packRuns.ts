import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { gunzipSync, gzipSync } from 'node:zlib';
import type { Database, Value } from '../../base/database/database';
import { hashOf, newId } from '../../base/ids';
import { letOthersPass } from '../../base/letOthersPass';
import type { Workspace } from '../../context';
import { listColumns } from '../backup/snapshot';
import type { RunBundle } from './oldRuns';
import { addSetAsideItem, getTrashFolder, getTrashPath, type SetAsideItem } from './setAsideItems';

const THREADS_PER_STEP = 10;

type Row = Record<string, Value>;
type TableRows = [table: string, rows: Row[]];

/**
 * The tables whose rows are deleted together with their thread, and the column that refers to the
 * thread.
 */
const listThreadTables = (db: Database): { name: string; column: string }[] =>
  db.all(
    `SELECT tables.name, keys."from" AS "column"
      FROM pragma_table_list AS tables JOIN pragma_foreign_key_list(tables.name) AS keys
      WHERE tables.schema = 'main' AND keys."table" = 'threads' ORDER BY tables.name`,
  );

function readRuns({ db, accountId }: Workspace, ids: string[]): TableRows[] {
  const some = 'IN (SELECT value FROM json_each(?))';
  const sql = `SELECT * FROM runs WHERE accountId = ? AND id ${some} ORDER BY rowid`;
  const runs = db.all<Row>(sql, accountId, JSON.stringify(ids));
  const threads = JSON.stringify(runs.map(({ threadId }) => threadId));
  const read = (name: string, column: string): TableRows => [
    name,
    db.all<Row>(`SELECT * FROM "${name}" WHERE "${column}" ${some} ORDER BY rowid`, threads),
  ];
  const parts = listThreadTables(db).map(({ name, column }) => read(name, column));
  return [['runs', runs], read('threads', 'id'), ...parts];
}

/**
 * Moves runs with their threads and messages from the database into one compressed file. If the
 * process ends before the transaction is stored, the runs are still in the database.
 */
function packBundle(w: Workspace, { runs, label, botId }: RunBundle): void {
  const id = newId();
  const path = getTrashPath(w, id);
  try {
    w.db.transaction(() => {
      const parts = readRuns(w, runs);
      const [[, runRows] = ['', []], [, threads] = ['', []]] = parts;
      if (runRows.length === 0) return;
      mkdirSync(getTrashFolder(w), { recursive: true, mode: 0o700 });
      const content = gzipSync(JSON.stringify(parts));
      writeFileSync(path, content, { mode: 0o600, flush: true });
      const item = { id, kind: 'runs', source: id, botId, name: label } as const;
      const record = JSON.stringify({ hash: hashOf(content) });
      addSetAsideItem(w, { ...item, bytes: content.length, record });
      for (const thread of threads) w.db.run('DELETE FROM threads WHERE id = ?', thread.id ?? null);
      for (const run of runRows) w.db.run('DELETE FROM runs WHERE id = ?', run.id ?? null);
    });
  } catch (error) {
    rmSync(path, { force: true });
    throw error;
  }
}

function insertRows(db: Database, table: string, rows: Row[]): void {
  // Leaves out INTEGER primary keys. They only give the order of the rows, so the database
  // assigns new numbers.
  const columns = listColumns(db, table).filter(({ type, pk }) => type !== 'INTEGER' || pk !== 1);
  for (const row of rows) {
    const names = columns.map(({ name }) => name).filter((name) => name in row);
    db.run(
      `INSERT OR IGNORE INTO "${table}" (${names.map((name) => `"${name}"`).join(', ')})
        VALUES (${names.map(() => '?').join(', ')})`,
      ...names.map((name) => row[name] ?? null),
    );
  }
}

/**
 * Restores runs in small steps, because all of their words are indexed again. Existing rows stay:
 * a backup or an interrupted attempt may have restored them already.
 */
async function unpackBundle(w: Workspace, { id, record }: SetAsideItem): Promise<void> {
  const path = getTrashPath(w, id);
  const content = readFileSync(path);
  const parts: TableRows[] = JSON.parse(gunzipSync(content).toString('utf8'));
  const columns = new Map(listThreadTables(w.db).map(({ name, column }) => [name, column]));
  const tables = ['runs', 'threads', ...columns.keys()];
  const isOwn = ([table, rows]: TableRows) =>
    rows.every(({ accountId }) => accountId === w.accountId && tables.includes(table));
  // The rows are stored as they are, so nobody may put a file of their own in this place. Earlier versions
  // stored no hash.
  const { hash = hashOf(content) }: { hash?: string } = JSON.parse(record);
  if (hash !== hashOf(content) || !parts.every(isOwn))
    throw new Error(`The packed runs ${id} have changed.`);
  const threadOf = (table: string, row: Row) =>
    String(row[table === 'threads' ? 'id' : (columns.get(table) ?? 'threadId')] ?? '');
  const threads = [
    ...new Set(parts.flatMap(([table, rows]) => rows.map((row) => threadOf(table, row)))),
  ];
  for (let at = 0; at < threads.length; at += THREADS_PER_STEP) {
    const some = new Set(threads.slice(at, at + THREADS_PER_STEP));
    w.db.transaction(() => {
      w.db.exec('PRAGMA defer_foreign_keys = ON');
      for (const [table, rows] of parts) {
        insertRows(
          w.db,
          table,
          rows.filter((row) => some.has(threadOf(table, row))),
        );
      }
    });
    await letOthersPass();
  }
  w.db.run('DELETE FROM setAside WHERE id = ?', id);
  rmSync(path, { force: true });
}

async function processBundles<Bundle>(
  bundles: Bundle[],
  process: (bundle: Bundle) => void | Promise<void>,
  onProgress: (done: number) => void,
): Promise<number> {
  let failed = 0;
  for (const [at, bundle] of bundles.entries()) {
    try {
      await process(bundle);
    } catch (error) {
      console.error(error);
      failed += 1;
    }
    onProgress((at + 1) / bundles.length);
    await letOthersPass();
  }
  return failed;
}

/**
 * Processes one bundle after the other, while the engine keeps responding. Returns how many have
 * failed.
 */
export const packRuns = (w: Workspace, bundles: RunBundle[], onProgress: (done: number) => void) =>
  processBundles(bundles, (bundle) => packBundle(w, bundle), onProgress);

export const unpackRuns = (
  w: Workspace,
  items: SetAsideItem[],
  onProgress: (done: number) => void,
) => processBundles(items, (item) => unpackBundle(w, item), onProgress);
