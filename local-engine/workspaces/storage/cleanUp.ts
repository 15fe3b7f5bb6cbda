/*
 * Carries out a clean-up in two steps. A preview selects the items and stores the action, the
 * selection and a digest of the result as a job; a commit selects again and continues only if the
 * digest is still the same. Files and caches are moved in the transaction that also updates the
 * job. Archive copies and routine runs continue in the background after the commit has returned,
 * and their job stays `running` until they are done.
 */
import { ApiError } from '../../base/http/apiError';
import { hashOf, newId } from '../../base/ids';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { findBot, publishBot } from '../bots/bots';
import { archiveFiles } from './archiveFiles';
import {
  type Candidate,
  type CleanUpAction,
  type CleanUpSelection,
  candidatesFor,
} from './cleanUpCandidates';
import type { RunBundle } from './oldRuns';
import { packRuns, unpackRuns } from './packRuns';
import {
  deleteSetAsideItems,
  listSetAsideItems,
  moveToTrash,
  restoreFromTrash,
  type SetAsideItem,
} from './setAsideItems';
import { addJob, findJob, type StorageJob, setProgress, updateJob } from './storageJobs';

/**
 * Counted from the creation of the job. A commit after exactly ten minutes is still accepted, a
 * later one is not.
 */
const PREVIEW_LIFETIME = 10 * 60_000;
const MAX_LARGEST = 5;
/** How many protected items a preview lists. A longer list would not help the user. */
const MAX_EXCLUDED = 50;

const sumBytes = (items: { bytes: number }[]): number =>
  items.reduce((sum, { bytes }) => sum + bytes, 0);

/**
 * Returns the items to which an action would apply now (`taken`), and all items that were
 * considered.
 */
async function selectCandidates(w: Workspace, action: CleanUpAction, selection: CleanUpSelection) {
  const pinned = new Set(selection.pinnedIds);
  const all = await candidatesFor[action](w, selection);
  // The largest come first, because the preview cuts its lists at the front. Ids break ties, since
  // a different order of equal sizes would change the digest.
  all.sort((one, other) => other.bytes - one.bytes || one.id.localeCompare(other.id));
  const taken = all.filter(({ id, reason }) => !reason && !pinned.has(id));
  // Covers only the ids and sizes of the items taken. If one grows from 200 to 300 bytes, the
  // preview becomes stale, but a change to a pinned or protected item does not matter.
  const digest = hashOf(JSON.stringify(taken.map(({ id, bytes }) => [id, bytes])));
  return { all, pinned, taken, digest };
}

/** Describes what a clean-up would do, without changing anything. */
export async function previewCleanUp(
  w: Workspace,
  action: CleanUpAction,
  selection: CleanUpSelection,
) {
  const { all, pinned, taken, digest } = await selectCandidates(w, action, selection);
  const { id, createdAt } = addJob(w, 'preview', { action, selection, digest });
  const describe = ({ id: itemId, label, bytes, reason }: Candidate) => ({
    id: itemId,
    label,
    bytes,
    pinned: pinned.has(itemId),
    protected: reason !== undefined,
    reason: reason && translate(w, reason),
  });
  return {
    previewId: id,
    expiresAt: new Date(createdAt + PREVIEW_LIFETIME).toISOString(),
    count: taken.length,
    bytes: sumBytes(taken),
    largest: all
      .filter(({ reason }) => !reason)
      .slice(0, MAX_LARGEST)
      .map(describe),
    excluded: all
      .filter(({ reason }) => reason)
      .slice(0, MAX_EXCLUDED)
      .map(describe),
  };
}

const stalePreview = (): ApiError =>
  new ApiError(409, 'PREVIEW_STALE', 'Something has changed since this preview. Look again first.');

/** The complete row of a file, from which it can be restored. */
const readFileRow = ({ db }: Workspace, id: string): string =>
  JSON.stringify(db.first('SELECT * FROM files WHERE id = ?', id));

function applyCleanUp(w: Workspace, action: CleanUpAction, taken: Candidate[]): void {
  const ids = new Set(taken.map(({ id }) => id));
  const aside = listSetAsideItems(w, ['file', 'cache', 'runs', 'copy']).filter(({ id }) =>
    ids.has(id),
  );
  if (action === 'restore') for (const item of aside) restoreFromTrash(w, item);
  else if (action === 'purge') deleteSetAsideItems(w, aside);
  else {
    // A file keeps its id in the trash and takes its complete row along. Other items get a new id,
    // and `source` holds the one they had as a candidate.
    const isFile = action === 'quarantine';
    for (const { id, label, bytes, botId } of taken) {
      moveToTrash(w, {
        id: isFile ? id : newId(),
        kind: isFile ? 'file' : 'cache',
        source: id,
        botId,
        name: label,
        bytes,
        record: isFile ? readFileRow(w, id) : '{}',
      });
    }
  }
}

/** Throws if the preview is unknown, so that the client requests a new one. */
function requirePreview(w: Workspace, id: string) {
  const job = findJob(w, id);
  const selection = job?.record.selection;
  // A job without a selection was not created by a preview, so its id is treated like an unknown
  // one.
  if (!job || !selection) throw stalePreview();
  return { job, selection, action: job.record.action as CleanUpAction };
}

/**
 * Does exactly what the preview has shown, and only once. Throws if the items have changed since
 * the preview.
 */
export async function commitCleanUp(w: Workspace, id: string): Promise<void> {
  const { job, action, selection } = requirePreview(w, id);
  if (job.state !== 'preview') return;
  if (w.clock.now() > job.createdAt + PREVIEW_LIFETIME) throw stalePreview();
  const { taken, digest } = await selectCandidates(w, action, selection);
  // The same request may have arrived twice.
  if (requirePreview(w, id).job.state !== 'preview') return;
  if (digest !== job.record.digest) throw stalePreview();
  if (action === 'archive') {
    updateJob(w, job, 'running');
    // Not awaited, so the request ends while the copying goes on. `archiveFiles` records its own
    // failure in the job.
    archiveFiles(w, job, taken).catch(console.error);
    return;
  }
  const bundles = taken.filter((one): one is RunBundle => one.runs !== undefined);
  const packed = action === 'restore' ? listSetAsideItems(w, ['runs']) : [];
  const returning = packed.filter(({ id: own }) => taken.some((one) => one.id === own));
  const runs = new Set([...bundles, ...returning].map(({ id: own }) => own));
  const bytes = sumBytes(taken);
  // There is no `await` between the second check of the state and this change, so only the first
  // of two equal requests gets here.
  w.db.transaction(() => {
    applyCleanUp(
      w,
      action,
      taken.filter(({ id: own }) => !runs.has(own)),
    );
    updateJob(w, job, runs.size > 0 ? 'running' : 'completed', { bytes });
  });
  if (runs.size > 0) moveRuns(w, job, bundles, returning).catch(console.error);
}

/** Runs in the background, because moving the routine runs of a whole year takes long. */
async function moveRuns(
  w: Workspace,
  job: StorageJob,
  bundles: RunBundle[],
  returning: SetAsideItem[],
) {
  const onProgress = (done: number) => setProgress(job.id, done);
  const failed =
    (await packRuns(w, bundles, onProgress)) + (await unpackRuns(w, returning, onProgress));
  const isAll = failed === bundles.length + returning.length;
  const errors = failed > 0 ? [{ code: 'runs_stayed' }] : undefined;
  // With three bundles, no failure gives `completed`, one or two give `partial`, and three give
  // `failed`.
  const state = failed === 0 ? 'completed' : isAll ? 'failed' : 'partial';
  await w.db.retryUntilStored(() => updateJob(w, job, state, errors && { errors }));
  // The set publishes each bot once, however many bundles it had. The bot is looked up again
  // because it may have been deleted during the work.
  for (const botId of new Set([...bundles, ...returning].map((one) => one.botId))) {
    if (botId && findBot(w, botId)) publishBot(w, botId);
  }
}

export const getPreviewAction = (w: Workspace, previewId: string): CleanUpAction =>
  requirePreview(w, previewId).action;
