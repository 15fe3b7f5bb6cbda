import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Value } from '../../base/database/database';
import { isGeneratedName } from '../../base/ids';
import { removeWhenFree } from '../../base/removeWhenFree';
import type { Engine, Workspace } from '../../context';
import { guardRow } from '../threads/guardRow';
import { getArchiveFolder, writeArchiveIndex } from './archiveIndex';
import { getBrowsersFolder } from './browserCaches';

/**
 * Something that a clean-up has removed or copied: a file, a browser folder or packed runs in the
 * trash, or the copy of a file in the archive.
 */
export interface SetAsideItem {
  id: string;
  accountId: string;
  kind: 'file' | 'cache' | 'runs' | 'copy';
  source: string;
  botId: string | null;
  name: string;
  bytes: number;
  at: number;
  /** The row of a file as JSON, from which it can be restored. */
  record: string;
}

type Kind = SetAsideItem['kind'];

export const getTrashFolder = ({ settings }: Engine): string => join(settings.dataFolder, '.trash');

export const getTrashPath = (engine: Engine, id: string): string =>
  join(getTrashFolder(engine), id);

const getOriginalPath = (engine: Engine, { kind, source }: SetAsideItem): string =>
  kind === 'cache' ? join(getBrowsersFolder(engine), source) : engine.files.pathOf(source);

export const listSetAsideItems = ({ db, accountId }: Workspace, kinds: Kind[]): SetAsideItem[] =>
  db.all<SetAsideItem>(
    `SELECT * FROM setAside WHERE accountId = ? AND kind IN (SELECT value FROM json_each(?))
      ORDER BY bytes DESC`,
    accountId,
    JSON.stringify(kinds),
  );

export function addSetAsideItem(w: Workspace, item: Omit<SetAsideItem, 'accountId' | 'at'>): void {
  w.db.run(
    `INSERT INTO setAside (id, accountId, kind, source, botId, name, bytes, at, record)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    item.id,
    w.accountId,
    item.kind,
    item.source,
    item.botId,
    item.name,
    item.bytes,
    w.clock.now(),
    item.record,
  );
}

function moveIfExists(from: string, to: string): void {
  if (!existsSync(from)) return;
  mkdirSync(dirname(to), { recursive: true, mode: 0o700 });
  renameSync(from, to);
}

/**
 * Moves something into the trash. Its row is stored first: if the process ends before the file is
 * moved, the next start moves it.
 */
export function moveToTrash(w: Workspace, item: Omit<SetAsideItem, 'accountId' | 'at'>): void {
  addSetAsideItem(w, item);
  if (item.kind === 'file') w.db.run('DELETE FROM files WHERE id = ?', item.source);
  const moved = { ...item, accountId: w.accountId, at: 0 };
  w.db.afterCommit(() => moveIfExists(getOriginalPath(w, moved), join(getTrashFolder(w), item.id)));
}

/** A newer file or folder at the same path stays, and the restored one gets a number. */
function findFreePath(path: string): string {
  let freePath = path;
  for (let count = 2; existsSync(freePath); count += 1) freePath = `${path} ${count}`;
  return freePath;
}

/**
 * Restores an item. Call it inside a transaction. The file is moved back before its row is
 * deleted, so it is never lost.
 */
export function restoreFromTrash(w: Workspace, item: SetAsideItem): void {
  const [from, to] = [join(getTrashFolder(w), item.id), findFreePath(getOriginalPath(w, item))];
  moveIfExists(from, to);
  w.db.afterCommit(
    () => {},
    () => moveIfExists(to, from),
  );
  if (item.kind === 'file') {
    const row = JSON.parse(item.record) as Record<string, Value>;
    const names = Object.keys(row);
    // Ignores an existing row, because a backup may have restored the same file already.
    w.db.run(
      `INSERT OR IGNORE INTO files (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`,
      ...Object.values(row),
    );
  }
  w.db.run('DELETE FROM setAside WHERE id = ?', item.id);
}

/** Deletes items permanently. Call it inside a transaction. */
export function deleteSetAsideItems(w: Workspace, items: SetAsideItem[]): void {
  for (const { id } of items) w.db.run('DELETE FROM setAside WHERE id = ?', id);
  w.eraser.start();
  w.db.afterCommit(() => {
    for (const item of items) {
      const trashed = join(getTrashFolder(w), item.id);
      rm(trashed, { recursive: true, force: true }).catch(console.error);
      // The owner may have opened an archived copy in another program.
      void removeWhenFree(join(getArchiveFolder(w, w.accountId), item.id));
    }
    writeArchiveIndex(w, w.accountId);
  });
}

/** Deletes all items of a deleted bot, and the archived copies of its files. */
export function deleteSetAsideItemsOfBot(w: Workspace, botId: string, fileIds: string[]): void {
  const sources = new Set(fileIds);
  const items = listSetAsideItems(w, ['file', 'cache', 'runs', 'copy']).filter(
    (item) => item.botId === botId || sources.has(item.source),
  );
  if (items.length > 0) deleteSetAsideItems(w, items);
}

const listNames = (folder: string): string[] => (existsSync(folder) ? readdirSync(folder) : []);

/**
 * Makes the trash and the archive match the database at the start: the last process may have
 * ended between a change of the two.
 */
export function reconcileSetAsideItems(engine: Engine): void {
  const all = engine.db.all<SetAsideItem>('SELECT * FROM setAside');
  const known = new Set(all.map(({ id }) => id));
  const isInUse = (id: string) => engine.db.first('SELECT 1 FROM files WHERE id = ?', id);
  const trash = getTrashFolder(engine);
  const finishMove = (item: SetAsideItem) => {
    const path = join(trash, item.id);
    if (item.kind === 'copy' || existsSync(path) || isInUse(item.id)) return;
    moveIfExists(getOriginalPath(engine, item), path);
  };
  for (const item of all) guardRow(engine, item, () => finishMove(item));
  for (const name of listNames(trash)) {
    // If an older copy of the database was restored, it may still use files that are in the trash
    // now. They are moved back.
    if (!known.has(name) && isInUse(name))
      moveIfExists(join(trash, name), engine.files.pathOf(name));
  }
  const drop = (folder: string) => {
    for (const name of listNames(folder)) {
      if (known.has(name) || !isGeneratedName(name)) continue;
      try {
        rmSync(join(folder, name), { recursive: true, force: true });
      } catch (error) {
        // Windows deletes no file that another program has open. The next start tries again.
        console.error(error);
      }
    }
  };
  drop(trash);
  const archives = engine.db.all<{ accountId: string }>(
    'SELECT id AS accountId FROM accounts WHERE id IN (SELECT value FROM json_each(?))',
    JSON.stringify(listNames(getArchiveFolder(engine, ''))),
  );
  for (const { accountId } of archives) {
    drop(getArchiveFolder(engine, accountId));
    guardRow(engine, { accountId }, () => writeArchiveIndex(engine, accountId));
  }
  engine.db.run("UPDATE storageJobs SET state = 'failed' WHERE state = 'running'");
}
