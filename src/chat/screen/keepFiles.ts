import { changeFiles } from '../../composer/composerState';
import { toChosenFile } from '../../composer/toChosenFile';
import type { PendingAttachment } from '../../composer/types';
import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { asRecord, collect, nonEmptyText } from '../../engine/records/coerce';
import { readAttachment } from '../../engine/records/message';
import type { ChatParts } from '../ChatParts';
import { placeOfDraft } from './keepDrafts';

const keyOf = (place: string) => `${place}.files`;

const readFiles = (place: string): PendingAttachment[] =>
  collect(readJson(deviceStorage, keyOf(place)), (item) => {
    const uploadId = nonEmptyText(asRecord(item).uploadId);
    const uploaded = readAttachment(asRecord(item).uploaded);
    return uploadId && uploaded ? toChosenFile(uploaded, uploadId) : null;
  });

/** Of what is still on its way to the engine, a later page would have only the name. */
function writeFiles(place: string, files: PendingAttachment[]): void {
  const stored = files.flatMap(({ uploadId, uploaded }) =>
    uploaded ? { uploadId, uploaded } : [],
  );
  if (stored.length > 0) deviceStorage.write(keyOf(place), JSON.stringify(stored));
  else deviceStorage.remove(keyOf(place));
}

/** Keeps which files wait beside the draft of each thread, and brings them back with it. Returns the
 * end of it. */
export function keepFiles({ engine, composer }: Pick<ChatParts, 'engine' | 'composer'>) {
  let openPlace: string | undefined;
  let known: Record<string, PendingAttachment[]> = {};

  const open = () => {
    const threadId = engine.get().selection?.threadId;
    const place = threadId && placeOfDraft(engine, threadId);
    if (!place || place === openPlace) return;
    openPlace = place;
    const chosen = new Set(composer.get().files[threadId]?.map(({ uploadId }) => uploadId));
    const stored = readFiles(place).filter(({ uploadId }) => !chosen.has(uploadId));
    if (stored.length > 0) changeFiles(composer, threadId, (files) => [...stored, ...files]);
  };

  const keep = () => {
    const { files } = composer.get();
    if (files === known) return;
    const before = known;
    known = files;
    for (const [threadId, chosen] of Object.entries(files)) {
      const place = chosen !== before[threadId] && placeOfDraft(engine, threadId);
      if (place) writeFiles(place, chosen);
    }
  };

  open();
  keep();
  const stops = [engine.subscribe(open), composer.subscribe(keep)];
  return () => {
    for (const stop of stops) stop();
  };
}
