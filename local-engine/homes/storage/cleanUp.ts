/*
 * Runs a clean-up in two steps: a preview that changes nothing, and a commit that carries out that
 * preview. Both go through `look`, whose digest tells whether the things to be taken are still the
 * same. The job row carries action, selection and digest from one step to the other, and its state
 * keeps a commit from running twice. Files and caches move within one transaction, while archive
 * copies and bundles of runs go on in the background after the commit has returned.
 */
import { Refusal } from '../../base/http/refusal';
import { hashOf, newId } from '../../base/ids';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { lookUpBot, publishBot } from '../bots/bots';
import { archiveFiles } from './archiveFiles';
import { type Action, type Candidate, candidatesFor, type Selection } from './candidates';
import { addJob, type Job, lookUpJob, moveJob, noteProgress } from './jobs';
import type { RunBundle } from './oldRuns';
import { packRuns, unpackRuns } from './packRuns';
import { dropAside, listAside, putInTrash, type SetAside, takeFromTrash } from './setAside';

const VALID_FOR = 10 * 60_000;
const LARGEST = 5;
/** More would fill the window and tell nobody more. */
const EXCLUDED = 50;

const sumOf = (things: { bytes: number }[]): number =>
  things.reduce((sum, { bytes }) => sum + bytes, 0);

/** What a clean-up would take now, and all that it has looked at. */
async function look(w: Workspace, action: Action, selection: Selection) {
  const pinned = new Set(selection.pinnedIds);
  const all = await candidatesFor[action](w, selection);
  // The digest depends on the order, so equal sizes are ordered by id. Largest first is also what
  // the preview's `largest` relies on.
  all.sort((one, other) => other.bytes - one.bytes || one.id.localeCompare(other.id));
  const taken = all.filter(({ id, reason }) => !reason && !pinned.has(id));
  // Covers id and size of what would be taken. A file that grows from 10 to 12 bytes changes it,
  // and so does one that gains a reason, as it drops out of `taken`.
  const digest = hashOf(JSON.stringify(taken.map(({ id, bytes }) => [id, bytes])));
  return { all, pinned, taken, digest };
}

/** Says what a clean-up would do, and changes nothing. */
export async function previewCleanUp(w: Workspace, action: Action, selection: Selection) {
  const { all, pinned, taken, digest } = await look(w, action, selection);
  const { id, createdAt } = addJob(w, 'preview', { action, selection, digest });
  const describe = ({ id: itemId, label, bytes, reason }: Candidate) => ({
    id: itemId,
    label,
    bytes,
    pinned: pinned.has(itemId),
    protected: reason !== undefined,
    reason: reason && phrase(w, reason),
  });
  // `count` and `bytes` leave out what is pinned, but `largest` still lists it, marked as such.
  return {
    previewId: id,
    expiresAt: new Date(createdAt + VALID_FOR).toISOString(),
    count: taken.length,
    bytes: sumOf(taken),
    largest: all
      .filter(({ reason }) => !reason)
      .slice(0, LARGEST)
      .map(describe),
    excluded: all
      .filter(({ reason }) => reason)
      .slice(0, EXCLUDED)
      .map(describe),
  };
}

const stale = (): Refusal =>
  new Refusal(409, 'PREVIEW_STALE', 'Something has changed since this preview. Look again first.');

/** A file's row as it stands, so that it can come back. */
const readFileRow = ({ db }: Workspace, id: string): string =>
  JSON.stringify(db.first('SELECT * FROM files WHERE id = ?', id));

/**
 * Expects to run inside the caller's transaction, and without bundles of runs that are to be
 * packed or unpacked. For `restore` and `purge` the candidates' ids are those of things set aside.
 */
function cleanUp(w: Workspace, action: Action, taken: Candidate[]): void {
  const ids = new Set(taken.map(({ id }) => id));
  const aside = listAside(w, ['file', 'cache', 'runs', 'copy']).filter(({ id }) => ids.has(id));
  if (action === 'restore') for (const thing of aside) takeFromTrash(w, thing);
  else if (action === 'purge') dropAside(w, aside);
  else {
    // A file keeps its id in the trash. A cache is known by its path, which can turn up again once
    // the browser has made the folder anew, so it gets a new id.
    const isFile = action === 'quarantine';
    for (const { id, label, bytes, botId } of taken) {
      putInTrash(w, {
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

/** The clean-up that a preview has shown. One that nobody knows any more has to be asked for anew. */
function findPreview(w: Workspace, id: string) {
  const job = lookUpJob(w, id);
  const selection = job?.record.selection;
  // A job without a selection is no clean-up preview and is treated like an unknown one.
  if (!job || !selection) throw stale();
  return { job, selection, action: job.record.action as Action };
}

/** Does exactly what the preview has shown, once. Whatever has changed since needs a new one. */
export async function commitCleanUp(w: Workspace, id: string): Promise<void> {
  const { job, action, selection } = findPreview(w, id);
  // A repeated commit ends quietly instead of failing. The state is checked before the age, so
  // this holds after the ten minutes too.
  if (job.state !== 'preview') return;
  if (w.clock.now() > job.createdAt + VALID_FOR) throw stale();
  // Another request can get in during this wait, which is why the state is read again below. From
  // there until `moveJob` nothing waits, so two requests cannot both pass.
  const { taken, digest } = await look(w, action, selection);
  // The same request may have come twice.
  if (findPreview(w, id).job.state !== 'preview') return;
  if (digest !== job.record.digest) throw stale();
  if (action === 'archive') {
    moveJob(w, job, 'running');
    // Not awaited: the request returns while the copying goes on, and the job shows how far it is.
    archiveFiles(w, job, taken).catch(console.error);
    return;
  }
  const bundles = taken.filter((one): one is RunBundle => one.runs !== undefined);
  // Candidates do not carry their kind, so bundles to be restored are found by looking them up
  // again. For `purge` this stays empty, and bundles are dropped in `cleanUp` like the rest.
  const packed = action === 'restore' ? listAside(w, ['runs']) : [];
  const returning = packed.filter(({ id: own }) => taken.some((one) => one.id === own));
  const runs = new Set([...bundles, ...returning].map(({ id: own }) => own));
  const bytes = sumOf(taken);
  w.db.transaction(() => {
    cleanUp(
      w,
      action,
      taken.filter(({ id: own }) => !runs.has(own)),
    );
    // Without bundles the job is finished here. With even one it stays `running` until `moveRuns`
    // settles it, though `bytes` counts the bundles already.
    moveJob(w, job, runs.size > 0 ? 'running' : 'completed', { bytes });
  });
  if (runs.size > 0) moveRuns(w, job, bundles, returning).catch(console.error);
}

/** A year of runs takes its time. */
async function moveRuns(w: Workspace, job: Job, bundles: RunBundle[], returning: SetAside[]) {
  const note = (done: number) => noteProgress(job.id, done);
  // One of the two lists is empty, since bundles are packed for `logs` and unpacked for `restore`.
  const failed = (await packRuns(w, bundles, note)) + (await unpackRuns(w, returning, note));
  const isAll = failed === bundles.length + returning.length;
  const errors = failed > 0 ? [{ code: 'runs_stayed' }] : undefined;
  // Of three bundles, none failing gives `completed`, one gives `partial` and three give `failed`.
  const state = failed === 0 ? 'completed' : isAll ? 'failed' : 'partial';
  await w.db.insist(() => moveJob(w, job, state, errors && { errors }));
  // Publishes each bot once, however many bundles it had, and skips bots that are gone.
  for (const botId of new Set([...bundles, ...returning].map((one) => one.botId))) {
    if (botId && lookUpBot(w, botId)) publishBot(w, botId);
  }
}

export const actionOf = (w: Workspace, previewId: string): Action =>
  findPreview(w, previewId).action;
