import type { Workspace } from '../../context';
import type { StoredFile } from '../files/files';
import { listCacheFolders } from './browserCaches';
import { bundleOldRuns } from './oldRuns';
import { listSetAsideItems } from './setAsideItems';

const DAY = 24 * 3600_000;
/** Younger files may still be in use. */
const MIN_AGE = 7 * DAY;

/**
 * `logs` is named after its button. It moves browser caches and old runs of routines to the trash.
 */
export const CLEAN_UP_ACTIONS = ['archive', 'quarantine', 'logs', 'restore', 'purge'] as const;
export type CleanUpAction = (typeof CLEAN_UP_ACTIONS)[number];

export interface CleanUpSelection {
  minBytesExclusive: number;
  /** Items that the user has excluded. */
  pinnedIds: string[];
}

/** An item to which a clean-up action can apply. */
export interface Candidate {
  id: string;
  label: string;
  bytes: number;
  botId: string | null;
  /** Why the item is protected from the action. */
  reason?: string | undefined;
  /** The runs in this item, if it is a bundle of routine runs. */
  runs?: string[];
}

const listLargeFiles = ({ db, accountId }: Workspace, { minBytesExclusive }: CleanUpSelection) =>
  db.all<StoredFile>(
    `SELECT id, path, name, mime, bytes, botId, createdAt FROM files
      WHERE accountId = ? AND bytes > ? ORDER BY bytes DESC`,
    accountId,
    minBytesExclusive,
  );

/**
 * Returns the paths of files in conversations with a running turn, a queued message or an open
 * request.
 */
function findFilesInUse({ db, accountId }: Workspace): Set<string> {
  const rows = db.all<{ path: string }>(
    `SELECT part.value ->> 'path' AS path FROM messages
      JOIN json_each(messages.record, '$.attachments') AS part
      WHERE threadId IN (
        SELECT threadId FROM requests WHERE accountId = ?1 AND state = 'open'
        UNION SELECT threadId FROM turns WHERE accountId = ?1 AND state = 'running'
        UNION SELECT threadId FROM queue WHERE accountId = ?1 AND state = 'waiting'
      )`,
    accountId,
  );
  return new Set(rows.map(({ path }) => path));
}

const toCandidate = (
  { id, name, bytes, botId }: Pick<StoredFile, 'id' | 'name' | 'bytes' | 'botId'>,
  reason?: string | false,
): Candidate => ({
  id,
  label: name,
  bytes,
  botId,
  reason: reason || undefined,
});

function listMedia(w: Workspace, selection: CleanUpSelection): Candidate[] {
  const copied = new Set(listSetAsideItems(w, ['copy']).map(({ source }) => source));
  return listLargeFiles(w, selection)
    .filter(({ mime }) => /^(image|audio|video)\//.test(mime))
    .map((file) => toCandidate(file, copied.has(file.id) && 'Already in the archive'));
}

function listBotFiles(w: Workspace, selection: CleanUpSelection): Candidate[] {
  const inUse = findFilesInUse(w);
  const reasonFor = ({ path, createdAt }: StoredFile) => {
    if (path.startsWith('data/')) return "One of the bot's tables";
    if (createdAt > w.clock.now() - MIN_AGE) return 'Less than 7 days old';
    return inUse.has(path) && 'Belongs to an open task';
  };
  return listLargeFiles(w, selection)
    .filter(({ botId }) => botId !== null)
    .map((file) => toCandidate(file, reasonFor(file)));
}

async function listCaches(w: Workspace): Promise<Candidate[]> {
  return (await listCacheFolders(w)).map(({ bot, path, name, bytes }) => ({
    id: path,
    label: `${bot.settings.name} · ${name}`,
    bytes,
    botId: bot.id,
    reason: w.browsers.find(bot.id)?.isOpen ? 'Its browser is open' : undefined,
  }));
}

export const candidatesFor: Record<
  CleanUpAction,
  (w: Workspace, selection: CleanUpSelection) => Candidate[] | Promise<Candidate[]>
> = {
  archive: listMedia,
  quarantine: listBotFiles,
  logs: async (w) => [...(await listCaches(w)), ...bundleOldRuns(w)],
  restore: (w) => listSetAsideItems(w, ['file', 'cache', 'runs']).map((item) => toCandidate(item)),
  purge: (w) =>
    listSetAsideItems(w, ['file', 'cache', 'runs', 'copy']).map((item) => toCandidate(item)),
};
