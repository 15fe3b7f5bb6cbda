import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as giveWay } from 'node:timers/promises';
import type { Engine } from '../../context';
import { columnsOf, listTables } from '../backup/snapshot';

const HOUR = 3600_000;
/** So long a file may wait in a message that nobody has sent yet. */
const UNSENT = 30 * 24 * HOUR;

const pathInText = /(?:files|attachments)\/([\w-]{36})/g;

/** The ids of all files that some text of the engine names. */
async function findNamed({ db }: Engine): Promise<Set<string>> {
  const named = new Set<string>();
  for (const table of ['accounts', ...listTables(db)]) {
    if (table === 'files') continue;
    for (const { name, type } of columnsOf(db, table)) {
      if (type !== 'TEXT') continue;
      const rows = db.all<{ text: string }>(
        `SELECT "${name}" AS text FROM "${table}"
          WHERE instr("${name}", 'files/') OR instr("${name}", 'attachments/')`,
      );
      for (const { text } of rows) {
        for (const [, id = ''] of text.matchAll(pathInText)) named.add(id);
      }
    }
    await giveWay();
  }
  return named;
}

/** Forgets files that people have given and that no message or other text has named for long. */
async function forgetUnnamed(engine: Engine): Promise<void> {
  const { db, clock } = engine;
  const old = db.all<{ id: string }>(
    'SELECT id FROM files WHERE botId IS NULL AND createdAt < ?',
    clock.now() - UNSENT,
  );
  if (old.length === 0) return;
  const named = await findNamed(engine);
  for (const { id } of old) if (!named.has(id)) db.run('DELETE FROM files WHERE id = ?', id);
}

/** Removes contents that no file has: the process ended between the one and the other. */
export async function tidyFiles(engine: Engine, folder: string): Promise<void> {
  await forgetUnnamed(engine);
  // What was put aside may not have left the folder yet.
  const sql = "SELECT id FROM files UNION SELECT id FROM setAside WHERE kind = 'file'";
  const known = new Set(engine.db.all<{ id: string }>(sql).map(({ id }) => id));
  for (const name of await readdir(folder)) {
    if (known.has(name)) continue;
    const path = join(folder, name);
    // A young one may still be on its way into the database.
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }));
    if (Date.now() - mtimeMs > HOUR) await rm(path, { force: true });
  }
}
