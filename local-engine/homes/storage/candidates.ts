/*
 * Lists for each clean-up action what it could take, as candidates of one common shape. Those that
 * must stay are listed too, with a `reason`, so that a preview can explain them. Nothing is
 * changed here: `look` in the clean-up calls `candidatesFor`, drops what is pinned or has a
 * reason, and acts on the rest.
 */
import type { Workspace } from '../../context';
import { listSpareFolders } from './browserCaches';
import { bundleOldRuns } from './oldRuns';
import { listAside } from './setAside';

const DAY = 24 * 3600_000;
/** What is younger is still being worked with. */
const YOUNG = 7 * DAY;

export const ACTIONS = ['archive', 'quarantine', 'logs', 'restore', 'purge'] as const;
export type Action = (typeof ACTIONS)[number];

export interface Selection {
  /**
   * A file of exactly this size is left out. Just `archive` and `quarantine` heed it; the other
   * actions list things of every size.
   */
  minBytesExclusive: number;
  /** What the user keeps out of it. */
  pinnedIds: string[];
}

/** Something that a clean-up could take. */
export interface Candidate {
  /**
   * What it names depends on the action: a file's id, the path of a browser folder, or the id of a
   * thing set aside.
   */
  id: string;
  label: string;
  bytes: number;
  botId: string | null;
  /** Why it stays in any case. */
  reason?: string | undefined;
  /** The runs of a routine that it stands for. */
  runs?: string[];
}

interface FileRow {
  id: string;
  path: string;
  name: string;
  mime: string;
  bytes: number;
  botId: string | null;
  createdAt: number;
}

const listLargeFiles = ({ db, accountId }: Workspace, { minBytesExclusive }: Selection) =>
  db.all<FileRow>(
    `SELECT id, path, name, mime, bytes, botId, createdAt FROM files
      WHERE accountId = ? AND bytes > ? ORDER BY bytes DESC`,
    accountId,
    minBytesExclusive,
  );

/** The files of conversations in which something is going on or waits for its user. */
function findFilesInUse({ db, accountId }: Workspace): Set<string> {
  // Open requests, running turns and waiting queue entries each make a thread busy. Attachments
  // are matched by path, since that is what the messages record.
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

/**
 * A reason of `false` has to become `undefined`, because the preview shows anything else as
 * protected.
 */
const candidate = (
  { id, name, bytes, botId }: Pick<FileRow, 'id' | 'name' | 'bytes' | 'botId'>,
  reason?: string | false,
): Candidate => ({
  id,
  label: name,
  bytes,
  botId,
  reason: reason || undefined,
});

function listMedia(w: Workspace, selection: Selection): Candidate[] {
  // A copy has an id of its own, so the original is recognised by `source`.
  const copied = new Set(listAside(w, ['copy']).map(({ source }) => source));
  return listLargeFiles(w, selection)
    .filter(({ mime }) => /^(image|audio|video)\//.test(mime))
    .map((file) => candidate(file, copied.has(file.id) && 'Is in the archive already'));
}

function listFilesOfBots(w: Workspace, selection: Selection): Candidate[] {
  const inUse = findFilesInUse(w);
  // The first reason that fits is the one shown: a file of six days in an open task is called
  // younger than 7 days. At exactly seven days the age no longer protects it.
  const reasonFor = ({ path, createdAt }: FileRow) => {
    if (path.startsWith('data/')) return 'A table of the bot';
    if (createdAt > w.clock.now() - YOUNG) return 'Younger than 7 days';
    return inUse.has(path) && 'Belongs to an open task';
  };
  return listLargeFiles(w, selection)
    .filter(({ botId }) => botId !== null)
    .map((file) => candidate(file, reasonFor(file)));
}

async function listSpare(w: Workspace): Promise<Candidate[]> {
  return (await listSpareFolders(w)).map(({ bot, path, name, bytes }) => ({
    id: path,
    label: `${bot.settings.name} · ${name}`,
    bytes,
    botId: bot.id,
    reason: w.browsers.find(bot.id)?.isOpen ? 'Its browser is open' : undefined,
  }));
}

export const candidatesFor: Record<
  Action,
  (w: Workspace, selection: Selection) => Candidate[] | Promise<Candidate[]>
> = {
  archive: listMedia,
  quarantine: listFilesOfBots,
  logs: async (w) => [...(await listSpare(w)), ...bundleOldRuns(w)],
  // Copies are missing here because their originals never left. The arrow function keeps the index
  // that `map` passes from arriving as `reason`.
  restore: (w) => listAside(w, ['file', 'cache', 'runs']).map((thing) => candidate(thing)),
  purge: (w) => listAside(w, ['file', 'cache', 'runs', 'copy']).map((thing) => candidate(thing)),
};
