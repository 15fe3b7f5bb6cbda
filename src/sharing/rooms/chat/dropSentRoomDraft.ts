import type { Room } from '../../../engine/records/roomTypes';
import { findSentDraft } from '../../../engine/sentDrafts';
import { findMe } from '../roomRules';
import { getFilesKey, readRoomDraftFiles, removeRoomDraftFiles } from './roomDraftFiles';
import { draftKey, readDraft, writeDraft } from './roomDrafts';

/**
 * Removes the text and the files that this tab has only taken over from another one, if the user
 * has sent them in the room. Files can be sent without a text.
 */
export function dropSentRoomDraft({ id, messages, people }: Room): void {
  const me = findMe(people)?.id;
  const own = messages.filter(
    ({ authorKind, authorId }) => authorKind === 'person' && authorId === me,
  );
  if (findSentDraft(draftKey(id), readDraft(id), own)) writeDraft(id, '');
  const sentNames = own.flatMap(({ files, at }) => files.map(({ name }) => ({ text: name, at })));
  const sentFiles = readRoomDraftFiles(id).filter(({ name }) =>
    findSentDraft(getFilesKey(id), name, sentNames),
  );
  if (sentFiles.length === 0) return;
  removeRoomDraftFiles(
    id,
    sentFiles.map(({ uploadId }) => uploadId),
  );
}
