import { notFound } from '../base/http/refusal';
import type { Workspace } from '../context';
import {
  addTeamEntry,
  changeTeamEntry,
  decideProposal,
  listTeamMemory,
} from '../homes/memory/teamMemory';
import { changeMessage } from '../homes/threads/messages';
import { idOfReply, MessageTeller } from './describeMessages';
import type { Place } from './people';
import { listPlacedOf } from './placed';
import { tellRoom } from './rooms';
import { lookUpTurn } from './turnRows';

const LONGEST = 2000;

/** The stored message that carries the mark: of a reply the last one. */
function findMarked({ home, room }: Place, messageId: string): string {
  const turnId = messageId.replace(/^turn-/, '');
  if (idOfReply(turnId) !== messageId) return messageId;
  const turn = lookUpTurn(home, room, turnId);
  const last = turn && listPlacedOf(home, room, turn).findLast(({ kind }) => kind === 'text');
  if (!last) throw notFound('message');
  return last.id;
}

/** Keeps a message for all bots of the room, and gives the id of the memory. */
export function saveMessage(place: Place, messageId: string): string {
  const { home, room } = place;
  const id = findMarked(place, messageId);
  const message = new MessageTeller(home, room).find(id);
  if (!message?.text) throw notFound('message');
  const { text, authorName, memoryId } = message as typeof message & { memoryId?: string };
  if (memoryId) return memoryId;
  return home.db.transaction(() => {
    const fact = { kind: 'decision', name: authorName, detail: text.slice(0, LONGEST) } as const;
    const memory = addTeamEntry(home, fact, 'accepted');
    changeMessage(home, room.threadId, id, () => ({ memoryId: memory }));
    return memory;
  });
}

export function forget({ home, room }: Place, memoryId: string): void {
  const entry = listTeamMemory(home).find(({ id }) => id === memoryId);
  if (!entry) throw notFound('memory');
  home.db.transaction(() => {
    changeTeamEntry(home, entry, { status: 'deleted' });
    const sql = "SELECT id FROM messages WHERE threadId = ? AND record ->> '$.memoryId' = ?";
    for (const { id } of home.db.all<{ id: string }>(sql, room.threadId, memoryId)) {
      changeMessage(home, room.threadId, id, () => ({ memoryId: undefined }));
    }
  });
}

/** What bots propose to keep. */
export const listLearnings = (home: Workspace) =>
  listTeamMemory(home)
    .filter(({ status }) => status === 'proposed')
    .map(({ id, name, detail }) => ({ id, text: `${name}: ${detail}` }));

export function reviewLearning({ home, room }: Place, id: string, isKept: boolean): void {
  if (!listLearnings(home).some((one) => one.id === id)) throw notFound('memory');
  decideProposal(home, id, isKept ? 'accepted' : 'deleted');
  tellRoom(home, room.id, 'memory');
}
