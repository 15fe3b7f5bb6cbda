import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isGeneratedName } from '../../base/ids';
import { letOthersPass } from '../../base/letOthersPass';
import type { Engine } from '../../context';
import { listColumns, listWorkspaceTables } from '../backup/snapshot';

const HOUR = 3600_000;
/** How long an upload is kept that may belong to an unsent message. */
const UNSENT_LIFETIME = 30 * 24 * HOUR;

const pathInText = /(?:files|attachments)\/([\w-]{36})/g;

/** Returns the ids of all files to which any text in the database refers. */
async function findReferencedFiles({ db }: Engine): Promise<Set<string>> {
  const fileIds = new Set<string>();
  for (const table of ['accounts', ...listWorkspaceTables(db)]) {
    if (table === 'files') continue;
    for (const { name, type } of listColumns(db, table)) {
      if (type !== 'TEXT') continue;
      const rows = db.all<{ text: string }>(
        `SELECT "${name}" AS text FROM "${table}"
          WHERE instr("${name}", 'files/') OR instr("${name}", 'attachments/')`,
      );
      for (const { text } of rows) {
        for (const [, id = ''] of text.matchAll(pathInText)) fileIds.add(id);
      }
    }
    await letOthersPass();
  }
  return fileIds;
}

/** Deletes the rows of old uploads to which no message or other text refers. */
async function deleteUnreferencedRows(engine: Engine): Promise<void> {
  const { db, clock } = engine;
  const old = db.all<{ id: string }>(
    'SELECT id FROM files WHERE botId IS NULL AND createdAt < ?',
    clock.now() - UNSENT_LIFETIME,
  );
  if (old.length === 0) return;
  const referenced = await findReferencedFiles(engine);
  for (const { id } of old) if (!referenced.has(id)) db.run('DELETE FROM files WHERE id = ?', id);
}

/**
 * Deletes files on the disk that have no row. They remain when the process ends between writing a
 * file and its row.
 */
export async function deleteUnusedFiles(engine: Engine, folder: string): Promise<void> {
  await deleteUnreferencedRows(engine);
  // Files in the trash count as known too: their row moves to the trash first, and the file
  // itself a moment later.
  const sql = "SELECT id FROM files UNION SELECT id FROM setAside WHERE kind = 'file'";
  const known = new Set(engine.db.all<{ id: string }>(sql).map(({ id }) => id));
  for (const name of await readdir(folder)) {
    if (known.has(name) || !isGeneratedName(name)) continue;
    const path = join(folder, name);
    // The row of a new file may not be stored yet, so files from the last hour are kept.
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }));
    if (Date.now() - mtimeMs > HOUR) await rm(path, { force: true });
  }
}
