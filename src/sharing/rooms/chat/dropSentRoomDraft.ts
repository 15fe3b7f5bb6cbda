import type { Room } from '../../../engine/records/roomTypes';
import { findSentDraft, isTakenOver } from '../../../engine/sentDrafts';
import { findMe } from '../roomRules';
import { getFilesKey, readRoomDraftFiles, removeRoomDraftFiles } from './roomDraftFiles';
import { draftKey, readDraft, writeDraft } from './roomDrafts';

/**
 * Removes a draft that this tab has only taken over from another one, if the room has the user's
 * message with that text.
 */
export function dropSentRoomDraft({ id, messages, people }: Room): void {
  const me = findMe(people)?.id;
  const own = messages.filter(
    ({ authorKind, authorId }) => authorKind === 'person' && authorId === me,
  );
  const sent = findSentDraft(draftKey(id), readDraft(id), own);
  if (!sent) return;
  writeDraft(id, '');
  if (!isTakenOver(getFilesKey(id))) return;
  const sentNames = sent.files.map(({ name }) => name);
  const files = readRoomDraftFiles(id).filter(({ name }) => sentNames.includes(name));
  removeRoomDraftFiles(
    id,
    files.map(({ uploadId }) => uploadId),
  );
}
