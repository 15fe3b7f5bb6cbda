/*
 * Mirrors the composer's file lists to device storage, one entry per draft, and restores them when
 * a thread is opened. Engine changes lead to open, which reads; composer changes lead to keep,
 * which writes.
 */
import { changeFiles } from '../../composer/composerState';
import { toChosenFile } from '../../composer/toChosenFile';
import type { PendingAttachment } from '../../composer/types';
import { readDraftFiles, saveDraftFiles } from '../../engine/draftFiles';
import type { ChatParts } from '../ChatParts';
import { adoptDraft, placeOfDraft } from './keepDrafts';

const keyOf = (place: string) => `${place}.files`;

/** Keeps which files wait beside the draft of each thread, and brings them back with it. Returns the
 * end of it. */
export function keepFiles({ engine, composer }: Pick<ChatParts, 'engine' | 'composer'>) {
  let openPlace: string | undefined;
  let known: Record<string, PendingAttachment[]> = {};

  const open = () => {
    const threadId = engine.get().selection?.threadId;
    const place = threadId && placeOfDraft(engine, threadId);
    // Also returns while the thread's bot is unknown; openPlace stays unset then, so a later
    // engine change tries again.
    if (!place || place === openPlace) return;
    openPlace = place;
    adoptDraft(keyOf(place));
    // Files already in the composer are not added twice: with u1 and u2 stored and u2 present,
    // only u1 is put in front.
    const chosen = new Set(composer.get().files[threadId]?.map(({ uploadId }) => uploadId));
    const stored = readDraftFiles(keyOf(place))
      .filter(({ uploadId }) => !chosen.has(uploadId))
      .map(({ uploaded, uploadId }) => toChosenFile(uploaded, uploadId));
    if (stored.length > 0) changeFiles(composer, threadId, (files) => [...stored, ...files]);
  };

  const keep = () => {
    const { files } = composer.get();
    if (files === known) return;
    const before = known;
    known = files;
    for (const [threadId, chosen] of Object.entries(files)) {
      const place = chosen !== before[threadId] && placeOfDraft(engine, threadId);
      if (place) saveDraftFiles(keyOf(place), chosen);
    }
  };

  // Restoring comes first, since keep could otherwise overwrite the stored list before it was
  // read.
  open();
  keep();
  const stops = [engine.subscribe(open), composer.subscribe(keep)];
  return () => {
    for (const stop of stops) stop();
  };
}
