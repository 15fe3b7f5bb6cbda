import { join } from 'node:path';
import { listRowRanges } from '../../base/database/listRowRanges';
import { updateCopyPath } from '../../base/database/openDatabase';
import { createPacer } from '../../base/letOthersPass';
import type { Workspace } from '../../context';
import { isComputerOwner } from '../../people/access';
import { listColumns, listWorkspaceTables } from '../backup/snapshot';
import { listBots } from '../bots/bots';
import { getBrowsersFolder, listCacheFolders } from './browserCaches';
import { measureSize } from './folderSize';

interface TableSize {
  own: number;
  all: number;
}

/** So few rows take a few milliseconds. */
const ROWS_PER_STEP = 10_000;

/**
 * Returns the size of a table's content, for the account and in total. Rows without an account
 * belong to that of their bot. A large table is read in steps, with other requests served in
 * between.
 */
async function measureTable({ db, accountId }: Workspace, table: string): Promise<TableSize> {
  const names = listColumns(db, table).map(({ name }) => name);
  const size = names.map((name) => `COALESCE(octet_length("${name}"), 0)`).join(' + ');
  const isOwn = names.includes('accountId')
    ? 'accountId = ?1'
    : names.includes('botId')
      ? 'botId IN (SELECT id FROM bots WHERE accountId = ?1)'
      : 'FALSE';
  const sql = `SELECT TOTAL(size) AS "all", TOTAL(size) FILTER (WHERE isOwn) AS own
    FROM (SELECT ${size} AS size, ${isOwn} AS isOwn FROM "${table}"
      WHERE ?1 IS NOT NULL AND rowid BETWEEN ?2 AND ?3)`;
  const total = { own: 0, all: 0 };
  const pace = createPacer();
  for (const range of listRowRanges(db, table, ROWS_PER_STEP)) {
    const step = db.first<TableSize>(sql, accountId, ...range);
    total.own += step?.own ?? 0;
    total.all += step?.all ?? 0;
    await pace();
  }
  return total;
}

/**
 * Returns the account's part of the database file. Indexes and free pages are divided in
 * proportion to the content, so the parts of all accounts add up to the file.
 */
async function measureDatabase(w: Workspace) {
  const folder = w.settings.dataFolder;
  const files = ['tolva.db', 'tolva.db-wal'].map((name) => measureSize(join(folder, name)));
  const size = (await Promise.all(files)).reduce((sum, bytes) => sum + bytes, 0);
  const messages = await measureTable(w, 'messages');
  const others: TableSize[] = [];
  for (const table of listWorkspaceTables(w.db)) {
    if (table !== 'messages' && !table.startsWith('messageIndex'))
      others.push(await measureTable(w, table));
  }
  const sumOthers = (which: keyof TableSize) =>
    others.reduce((sum, share) => sum + share[which], 0);
  const scale = size / (messages.all + sumOthers('all') || 1);
  return {
    conversations: Math.round(messages.own * scale),
    settings_and_state: Math.round(sumOthers('own') * scale),
  };
}

/**
 * Returns the size of the attachments that users have uploaded, and of the files that bots have
 * created.
 */
function measureFiles({ db, accountId }: Workspace) {
  const sql = `SELECT TOTAL(bytes) FILTER (WHERE botId IS NULL) AS attachments,
    TOTAL(bytes) FILTER (WHERE botId IS NOT NULL) AS bot_files FROM files WHERE accountId = ?`;
  return db.first<{ attachments: number; bot_files: number }>(sql, accountId);
}

function measureSetAsideItems({ db, accountId }: Workspace) {
  const sql = `SELECT TOTAL(bytes) FILTER (WHERE kind = 'copy') AS archive,
    TOTAL(bytes) FILTER (WHERE kind <> 'copy') AS quarantine FROM setAside WHERE accountId = ?`;
  return db.first<{ archive: number; quarantine: number }>(sql, accountId);
}

async function measureBrowsers(w: Workspace) {
  const folders = listBots(w).map(({ id }) => measureSize(join(getBrowsersFolder(w), id)));
  const totalBytes = (await Promise.all(folders)).reduce((sum, bytes) => sum + bytes, 0);
  const cache = (await listCacheFolders(w)).reduce((sum, { bytes }) => sum + bytes, 0);
  return { browsers: Math.max(0, totalBytes - cache), cache };
}

async function measureBackups(w: Workspace): Promise<number> {
  const archives = await w.backups.measureSize(w);
  // The copy from before the last update holds all accounts, so only the owner of the computer
  // sees its size.
  const updateCopy = isComputerOwner(w)
    ? await measureSize(updateCopyPath(w.settings.dataFolder))
    : 0;
  return archives + updateCopy;
}

/** Returns the disk space that the account uses by category, largest first. */
export async function measureDiskUsage(w: Workspace) {
  const sizes = {
    ...(await measureDatabase(w)),
    ...measureFiles(w),
    ...(await measureBrowsers(w)),
    backups: await measureBackups(w),
    ...measureSetAsideItems(w),
  };
  return {
    categories: Object.entries(sizes)
      .map(([kind, bytes]) => ({ kind, bytes }))
      .filter(({ bytes }) => bytes > 0)
      .sort((one, other) => other.bytes - one.bytes),
    measuredAt: new Date(w.clock.now()).toISOString(),
  };
}
