import { join } from 'node:path';
import { copyIn } from '../../base/database/openData';
import type { Workspace } from '../../context';
import { ownsComputer } from '../../people/access';
import { columnsOf, listTables } from '../backup/snapshot';
import { listBots } from '../bots/bots';
import { browsersIn, listSpareFolders } from './browserCaches';
import { sizeOf } from './folderSize';

interface Share {
  own: number;
  all: number;
}

/** How much of a table's contents belongs to the account. Rows without an owner go with their bot. */
function shareOf({ db, accountId }: Workspace, table: string): Share {
  const names = columnsOf(db, table).map(({ name }) => name);
  const size = names.map((name) => `COALESCE(octet_length("${name}"), 0)`).join(' + ');
  const isOwn = names.includes('accountId')
    ? 'accountId = ?1'
    : names.includes('botId')
      ? 'botId IN (SELECT id FROM bots WHERE accountId = ?1)'
      : 'FALSE';
  const sql = `SELECT TOTAL(size) AS "all", TOTAL(size) FILTER (WHERE isOwn) AS own
    FROM (SELECT ${size} AS size, ${isOwn} AS isOwn FROM "${table}" WHERE ?1 IS NOT NULL)`;
  return db.first<Share>(sql, accountId) ?? { own: 0, all: 0 };
}

/** What of the database file belongs to the account. The indexes and the empty pages are divided as
 * the contents are: for somebody who is alone here the parts add up to the file. */
async function measureDatabase(w: Workspace) {
  const folder = w.settings.dataFolder;
  const files = ['tolva.db', 'tolva.db-wal'].map((name) => sizeOf(join(folder, name)));
  const size = (await Promise.all(files)).reduce((sum, bytes) => sum + bytes, 0);
  const messages = shareOf(w, 'messages');
  const others = listTables(w.db)
    .filter((table) => table !== 'messages' && !table.startsWith('messageIndex'))
    .map((table) => shareOf(w, table));
  const total = (which: keyof Share) => others.reduce((sum, share) => sum + share[which], 0);
  const scale = size / (messages.all + total('all') || 1);
  return {
    conversations: Math.round(messages.own * scale),
    settings_and_state: Math.round(total('own') * scale),
  };
}

/** What people gave to their bots, and what the bots made. */
function measureFiles({ db, accountId }: Workspace) {
  const sql = `SELECT TOTAL(bytes) FILTER (WHERE botId IS NULL) AS attachments,
    TOTAL(bytes) FILTER (WHERE botId IS NOT NULL) AS bot_files FROM files WHERE accountId = ?`;
  return db.first<{ attachments: number; bot_files: number }>(sql, accountId);
}

function measureAside({ db, accountId }: Workspace) {
  const sql = `SELECT TOTAL(bytes) FILTER (WHERE kind = 'copy') AS archive,
    TOTAL(bytes) FILTER (WHERE kind <> 'copy') AS quarantine FROM setAside WHERE accountId = ?`;
  return db.first<{ archive: number; quarantine: number }>(sql, accountId);
}

async function measureBrowsers(w: Workspace) {
  const folders = listBots(w).map(({ id }) => sizeOf(join(browsersIn(w), id)));
  const whole = (await Promise.all(folders)).reduce((sum, bytes) => sum + bytes, 0);
  const cache = (await listSpareFolders(w)).reduce((sum, { bytes }) => sum + bytes, 0);
  return { browsers: Math.max(0, whole - cache), cache };
}

async function measureBackups(w: Workspace): Promise<number> {
  const own = await w.backups.sizeFor(w);
  // It holds all accounts, and goes by itself.
  const before = ownsComputer(w) ? await sizeOf(copyIn(w.settings.dataFolder)) : 0;
  return own + before;
}

/** What the account takes on the disk of this computer, by kind; the largest first. */
export async function measureUsage(w: Workspace) {
  const sizes = {
    ...(await measureDatabase(w)),
    ...measureFiles(w),
    ...(await measureBrowsers(w)),
    backups: await measureBackups(w),
    ...measureAside(w),
  };
  return {
    categories: Object.entries(sizes)
      .map(([kind, bytes]) => ({ kind, bytes }))
      .filter(({ bytes }) => bytes > 0)
      .sort((one, other) => other.bytes - one.bytes),
    measuredAt: new Date(w.clock.now()).toISOString(),
  };
}
