import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { setImmediate as giveWay } from 'node:timers/promises';
import { gunzipSync, gzipSync } from 'node:zlib';
import type { Database, Value } from '../../base/database/database';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { columnsOf } from '../backup/snapshot';
import type { RunBundle } from './oldRuns';
import { noteAside, placeInTrash, type SetAside, trashIn } from './setAside';

/** So many threads come back in one step. */
const FEW = 10;

type Row = Record<string, Value>;
type Part = [table: string, rows: Row[]];

/** The tables whose rows go with their thread, by the column that names it. */
const tablesOfThreads = (db: Database): { name: string; column: string }[] =>
  db.all(
    `SELECT tables.name, keys."from" AS "column"
      FROM pragma_table_list AS tables JOIN pragma_foreign_key_list(tables.name) AS keys
      WHERE tables.schema = 'main' AND keys."table" = 'threads' ORDER BY tables.name`,
  );

function readRuns({ db, accountId }: Workspace, ids: string[]): Part[] {
  const some = 'IN (SELECT value FROM json_each(?))';
  const sql = `SELECT * FROM runs WHERE accountId = ? AND id ${some} ORDER BY rowid`;
  const runs = db.all<Row>(sql, accountId, JSON.stringify(ids));
  const threads = JSON.stringify(runs.map(({ threadId }) => threadId));
  const read = (name: string, column: string): Part => [
    name,
    db.all<Row>(`SELECT * FROM "${name}" WHERE "${column}" ${some} ORDER BY rowid`, threads),
  ];
  const parts = tablesOfThreads(db).map(({ name, column }) => read(name, column));
  return [['runs', runs], read('threads', 'id'), ...parts];
}

/** Puts runs into one packed file, with all that was said and done in them. Without it the next start
 * finds them where they were. */
function packBundle(w: Workspace, { runs, label, botId }: RunBundle): void {
  const id = newId();
  const place = placeInTrash(w, id);
  try {
    w.db.transaction(() => {
      const parts = readRuns(w, runs);
      const [[, found] = ['', []], [, threads] = ['', []]] = parts;
      if (found.length === 0) return;
      mkdirSync(trashIn(w), { recursive: true, mode: 0o700 });
      writeFileSync(place, gzipSync(JSON.stringify(parts)), { mode: 0o600, flush: true });
      const bytes = statSync(place).size;
      noteAside(w, { id, kind: 'runs', source: id, botId, name: label, bytes, record: '{}' });
      for (const thread of threads) w.db.run('DELETE FROM threads WHERE id = ?', thread.id ?? null);
      for (const run of found) w.db.run('DELETE FROM runs WHERE id = ?', run.id ?? null);
    });
  } catch (error) {
    rmSync(place, { force: true });
    throw error;
  }
}

function insertRows(db: Database, table: string, rows: Row[]): void {
  // A number that only gives the order is given anew.
  const columns = columnsOf(db, table).filter(({ type, pk }) => type !== 'INTEGER' || pk !== 1);
  for (const row of rows) {
    const names = columns.map(({ name }) => name).filter((name) => name in row);
    db.run(
      `INSERT OR IGNORE INTO "${table}" (${names.map((name) => `"${name}"`).join(', ')})
        VALUES (${names.map(() => '?').join(', ')})`,
      ...names.map((name) => row[name] ?? null),
    );
  }
}

/** Gives runs back as they were, a few at a time: the search learns all their words anew. What is there
 * already stays, whether a backup has brought it or a process that ended half-way. */
async function unpackBundle(w: Workspace, { id }: SetAside): Promise<void> {
  const place = placeInTrash(w, id);
  const parts: Part[] = JSON.parse(gunzipSync(readFileSync(place)).toString('utf8'));
  const columns = new Map(tablesOfThreads(w.db).map(({ name, column }) => [name, column]));
  const threadOf = (table: string, row: Row) =>
    String(row[table === 'threads' ? 'id' : (columns.get(table) ?? 'threadId')] ?? '');
  const threads = [
    ...new Set(parts.flatMap(([table, rows]) => rows.map((row) => threadOf(table, row)))),
  ];
  for (let at = 0; at < threads.length; at += FEW) {
    const some = new Set(threads.slice(at, at + FEW));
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
    await giveWay();
  }
  w.db.run('DELETE FROM setAside WHERE id = ?', id);
  rmSync(place, { force: true });
}

async function each<Bundle>(
  bundles: Bundle[],
  move: (bundle: Bundle) => void | Promise<void>,
  note: (done: number) => void,
): Promise<number> {
  let failed = 0;
  for (const [at, bundle] of bundles.entries()) {
    try {
      await move(bundle);
    } catch (error) {
      console.error(error);
      failed += 1;
    }
    note((at + 1) / bundles.length);
    await giveWay();
  }
  return failed;
}

/** One bundle after the other, while the engine answers. Gives how many have stayed where they were. */
export const packRuns = (w: Workspace, bundles: RunBundle[], note: (done: number) => void) =>
  each(bundles, (bundle) => packBundle(w, bundle), note);

export const unpackRuns = (w: Workspace, things: SetAside[], note: (done: number) => void) =>
  each(things, (thing) => unpackBundle(w, thing), note);
