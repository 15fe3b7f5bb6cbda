/*
 * Turns room messages into team memory entries, removes such entries again, and settles entries
 * that were only proposed. The id of an entry is also kept at its source, in a turn's row or in a
 * message's record, so saving and deleting change both sides in one transaction. Each successful
 * change ends with a 'memory' event for the room.
 */
import { notFound } from '../base/http/apiError';
import type { Workspace } from '../context';
import {
  addTeamEntry,
  changeTeamEntry,
  decideProposal,
  listTeamMemory,
} from '../workspaces/memory/teamMemory';
import { publishRoomEvent } from '../workspaces/rooms';
import { changeMessage } from '../workspaces/threads/messages';
import type { RoomContext } from './roomMembers';
import { RoomMessageSerializer } from './roomMessageSerializer';
import { findTurn } from './turnRows';

/**
 * Longest detail in UTF-16 units: of a text with 2500, the first 2000 are kept.
 */
const MAX_LENGTH = 2000;

/** Accepts the id of a message or of a whole bot turn. Returns the id of the memory. */
export function saveMessageToMemory({ workspace, room }: RoomContext, messageId: string): string {
  const serializer = new RoomMessageSerializer(workspace, room);
  // Both `turn-7` and `7` find turn 7. Any other id is looked up as a stored message below.
  const turn = findTurn(workspace, room, messageId.replace(/^turn-/, ''));
  const message = turn ? serializer.findReply(turn.id) : serializer.find(messageId);
  if (!message?.text) throw notFound('message');
  const { text, authorName, memoryId } = message as typeof message & { memoryId?: string };
  // Saving again returns the existing entry instead of adding a duplicate.
  if (memoryId) return memoryId;
  return workspace.db.transaction(() => {
    const fact = { kind: 'decision', name: authorName, detail: text.slice(0, MAX_LENGTH) } as const;
    const memory = addTeamEntry(workspace, fact, 'accepted');
    // A reply can span several messages, so its link belongs to the turn. If the id named a single
    // message of a turn, that message gets the link, and `serializeReply` looks there too.
    if (turn) workspace.db.run('UPDATE turns SET memoryId = ? WHERE id = ?', memory, turn.id);
    else changeMessage(workspace, room.threadId, messageId, () => ({ memoryId: memory }));
    publishRoomEvent(workspace, room.id, 'memory');
    return memory;
  });
}

export function deleteMemory({ workspace, room }: RoomContext, memoryId: string): void {
  const entry = listTeamMemory(workspace).find(({ id }) => id === memoryId);
  if (!entry) throw notFound('memory');
  workspace.db.transaction(() => {
    changeTeamEntry(workspace, entry, { status: 'deleted' });
    workspace.db.run('UPDATE turns SET memoryId = NULL WHERE memoryId = ?', memoryId);
    // Messages keep the link inside their JSON record, so the query has to extract it.
    const sql = "SELECT id FROM messages WHERE threadId = ? AND record ->> '$.memoryId' = ?";
    for (const { id } of workspace.db.all<{ id: string }>(sql, room.threadId, memoryId)) {
      changeMessage(workspace, room.threadId, id, () => ({ memoryId: undefined }));
    }
    publishRoomEvent(workspace, room.id, 'memory');
  });
}

export const listProposedMemories = (workspace: Workspace) =>
  listTeamMemory(workspace)
    .filter(({ status }) => status === 'proposed')
    .map(({ id, name, detail }) => ({ id, text: `${name}: ${detail}` }));

export function reviewLearning(
  { workspace, room }: RoomContext,
  id: string,
  isAccepted: boolean,
): void {
  // Only an entry that is still proposed can be decided.
  if (!listProposedMemories(workspace).some((one) => one.id === id)) throw notFound('memory');
  decideProposal(workspace, id, isAccepted ? 'accepted' : 'deleted');
  publishRoomEvent(workspace, room.id, 'memory');
}
