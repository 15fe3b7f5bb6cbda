import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Value } from '../../base/database/database';
import type { Engine, Workspace } from '../../context';
import { archiveIn, writeIndex } from './archiveIndex';
import { browsersIn } from './browserCaches';

/** A file, a folder of a browser or packed runs in the quarantine, or the copy of a file in the archive. */
export interface SetAside {
  id: string;
  accountId: string;
  kind: 'file' | 'cache' | 'runs' | 'copy';
  source: string;
  botId: string | null;
  name: string;
  bytes: number;
  at: number;
  /** A file's row, for the day on which it comes back. */
  record: string;
}

type Kind = SetAside['kind'];

export const trashIn = ({ settings }: Engine): string => join(settings.dataFolder, '.trash');

export const placeInTrash = (engine: Engine, id: string): string => join(trashIn(engine), id);

/** Where it lay. */
const sourceOf = (engine: Engine, { kind, source }: SetAside): string =>
  kind === 'cache' ? join(browsersIn(engine), source) : engine.files.pathOf(source);

export const listAside = ({ db, accountId }: Workspace, kinds: Kind[]): SetAside[] =>
  db.all<SetAside>(
    `SELECT * FROM setAside WHERE accountId = ? AND kind IN (SELECT value FROM json_each(?))
      ORDER BY bytes DESC`,
    accountId,
    JSON.stringify(kinds),
  );

export function noteAside(w: Workspace, thing: Omit<SetAside, 'accountId' | 'at'>): void {
  w.db.run(
    `INSERT INTO setAside (id, accountId, kind, source, botId, name, bytes, at, record)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    thing.id,
    w.accountId,
    thing.kind,
    thing.source,
    thing.botId,
    thing.name,
    thing.bytes,
    w.clock.now(),
    thing.record,
  );
}

function move(from: string, to: string): void {
  if (!existsSync(from)) return;
  mkdirSync(dirname(to), { recursive: true, mode: 0o700 });
  renameSync(from, to);
}

/** The row counts: should the process end before the thing has followed it, the next one moves it. */
export function putInTrash(w: Workspace, thing: Omit<SetAside, 'accountId' | 'at'>): void {
  noteAside(w, thing);
  if (thing.kind === 'file') w.db.run('DELETE FROM files WHERE id = ?', thing.source);
  const moved = { ...thing, accountId: w.accountId, at: 0 };
  w.db.afterCommit(() => move(sourceOf(w, moved), join(trashIn(w), thing.id)));
}

/** What has taken its place meanwhile stays. */
function freePlace(path: string): string {
  let place = path;
  for (let count = 2; existsSync(place); count += 1) place = `${path} ${count}`;
  return place;
}

/** Brings a thing back; belongs into a transaction. It lies there before its row goes, so that it is
 * in the quarantine or in use, and never lost. */
export function takeFromTrash(w: Workspace, thing: SetAside): void {
  const [from, to] = [join(trashIn(w), thing.id), freePlace(sourceOf(w, thing))];
  move(from, to);
  w.db.afterCommit(
    () => {},
    () => move(to, from),
  );
  if (thing.kind === 'file') {
    const row = JSON.parse(thing.record) as Record<string, Value>;
    const names = Object.keys(row);
    // A backup may have brought the same file back already.
    w.db.run(
      `INSERT OR IGNORE INTO files (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`,
      ...Object.values(row),
    );
  }
  w.db.run('DELETE FROM setAside WHERE id = ?', thing.id);
}

/** Forgets things for ever; belongs into a transaction. */
export function dropAside(w: Workspace, things: SetAside[]): void {
  for (const { id } of things) w.db.run('DELETE FROM setAside WHERE id = ?', id);
  w.erasing.begin();
  w.db.afterCommit(() => {
    for (const thing of things) {
      const places = [join(trashIn(w), thing.id), join(archiveIn(w, w.accountId), thing.id)];
      for (const place of places) {
        rm(place, { recursive: true, force: true }).catch(console.error);
      }
    }
    writeIndex(w, w.accountId);
  });
}

/** All that lies aside of a deleted bot, and the copies of its files. */
export function dropAsideOfBot(w: Workspace, botId: string, fileIds: string[]): void {
  const sources = new Set(fileIds);
  const own = listAside(w, ['file', 'cache', 'runs', 'copy']).filter(
    (thing) => thing.botId === botId || sources.has(thing.source),
  );
  if (own.length > 0) dropAside(w, own);
}

const namesIn = (folder: string): string[] => (existsSync(folder) ? readdirSync(folder) : []);

/** Brings the folders in order with what is stored: the last process may have ended between the two. */
export function settleAside(engine: Engine): void {
  const all = engine.db.all<SetAside>('SELECT * FROM setAside');
  const known = new Set(all.map(({ id }) => id));
  const isInUse = (id: string) => engine.db.first('SELECT 1 FROM files WHERE id = ?', id);
  const trash = trashIn(engine);
  for (const thing of all) {
    const place = join(trash, thing.id);
    if (thing.kind === 'copy' || existsSync(place) || isInUse(thing.id)) continue;
    move(sourceOf(engine, thing), place);
  }
  for (const name of namesIn(trash)) {
    // Whoever goes back to an older database finds the files as they were then.
    if (!known.has(name) && isInUse(name)) move(join(trash, name), engine.files.pathOf(name));
  }
  const drop = (folder: string) => {
    for (const name of namesIn(folder)) {
      if (!known.has(name) && name !== 'index.md') {
        rmSync(join(folder, name), { recursive: true, force: true });
      }
    }
  };
  drop(trash);
  for (const accountId of namesIn(archiveIn(engine, ''))) {
    drop(archiveIn(engine, accountId));
    writeIndex(engine, accountId);
  }
  engine.db.run("UPDATE storageJobs SET state = 'failed' WHERE state = 'running'");
}
