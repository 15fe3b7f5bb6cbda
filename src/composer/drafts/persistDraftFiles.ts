/*
 * Keeps the attached files of the composer and the draft storage in step through two
 * subscriptions. A change in the engine leads to restoreFiles, which reads the storage once a
 * different draft is open, and a change in the composer leads to saveFiles, which writes the lists
 * that differ. Both share `known`, the lists that need no saving.
 */
import { draftStorage } from '../../engine/deviceStorage';
import { parseDraftFiles, stringifyDraftFiles } from '../../engine/draftFiles';
import { updateFiles } from '../composerState';
import { toPendingAttachment } from '../toPendingAttachment';
import type { ComposerParts, PendingAttachment } from '../types';
import { getDraftKey } from './persistDrafts';

export const getFilesKey = (draftKey: string) => `${draftKey}.files`;

/**
 * Saves the files that are attached to each thread's draft, and restores them with the draft.
 * Returns a function that stops this.
 */
export function persistDraftFiles({
  engine,
  composer,
}: Pick<ComposerParts, 'engine' | 'composer'>) {
  // The key includes the account, so the same thread is restored again when the account changes.
  let openKey: string | undefined;
  let known: Record<string, PendingAttachment[]> = {};

  const restoreFiles = () => {
    const threadId = engine.get().selection?.threadId;
    const draftKey = threadId && getDraftKey(engine, threadId);
    if (!draftKey || draftKey === openKey) return;
    openKey = draftKey;
    const chosen = composer.get().files[threadId] ?? [];
    // A file can be in the storage and in the composer at once, for example after a visit to
    // another thread. The composer's copy wins.
    const chosenIds = new Set(chosen.map(({ uploadId }) => uploadId));
    const stored = parseDraftFiles(draftStorage.read(getFilesKey(draftKey)) ?? '')
      .filter(({ uploadId }) => !chosenIds.has(uploadId))
      .map(({ uploaded, uploadId }) => toPendingAttachment(uploaded, uploadId));
    if (stored.length === 0) return;
    const files = [...stored, ...chosen];
    // Files that were only restored are not saved again. They may belong to another tab.
    if (chosen.length === 0) known = { ...known, [threadId]: files };
    updateFiles(composer, threadId, () => files);
  };

  const saveFiles = () => {
    const { files } = composer.get();
    // Lists are compared by identity, so a composer change that leaves `files` alone, such as
    // typing, ends here.
    if (files === known) return;
    const before = known;
    known = files;
    for (const [threadId, chosen] of Object.entries(files)) {
      const draftKey = chosen !== before[threadId] && getDraftKey(engine, threadId);
      if (!draftKey) continue;
      const stored = stringifyDraftFiles(chosen);
      if (stored) draftStorage.write(getFilesKey(draftKey), stored);
      else draftStorage.remove(getFilesKey(draftKey));
    }
  };

  // Restoring comes first. Otherwise, saving files that are already in the composer would
  // overwrite the stored ones before they are read.
  restoreFiles();
  saveFiles();
  const unsubscribers = [engine.subscribe(restoreFiles), composer.subscribe(saveFiles)];
  return () => {
    for (const stop of unsubscribers) stop();
  };
}
