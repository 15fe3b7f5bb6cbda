import { notFound } from '../base/http/refusal';
import type { Workspace } from '../context';
import {
  addTeamEntry,
  changeTeamEntry,
  decideProposal,
  listTeamMemory,
} from '../homes/memory/teamMemory';
import { tellRoom } from '../homes/rooms';
import { changeMessage } from '../homes/threads/messages';
import { MessageTeller } from './describeMessages';
import type { Place } from './people';
import { lookUpTurn } from './turnRows';

const LONGEST = 2000;

/** Keeps a message, or all that a bot has said in one turn, for the bots of the room. Gives the id of
 * the memory. */
export function saveMessage({ home, room }: Place, messageId: string): string {
  const teller = new MessageTeller(home, room);
  const turn = lookUpTurn(home, room, messageId.replace(/^turn-/, ''));
  const message = turn ? teller.findReply(turn.id) : teller.find(messageId);
  if (!message?.text) throw notFound('message');
  const { text, authorName, memoryId } = message as typeof message & { memoryId?: string };
  if (memoryId) return memoryId;
  return home.db.transaction(() => {
    const fact = { kind: 'decision', name: authorName, detail: text.slice(0, LONGEST) } as const;
    const memory = addTeamEntry(home, fact, 'accepted');
    if (turn) home.db.run('UPDATE turns SET memoryId = ? WHERE id = ?', memory, turn.id);
    else changeMessage(home, room.threadId, messageId, () => ({ memoryId: memory }));
    tellRoom(home, room.id, 'memory');
    return memory;
  });
}

export function forget({ home, room }: Place, memoryId: string): void {
  const entry = listTeamMemory(home).find(({ id }) => id === memoryId);
  if (!entry) throw notFound('memory');
  home.db.transaction(() => {
    changeTeamEntry(home, entry, { status: 'deleted' });
    home.db.run('UPDATE turns SET memoryId = NULL WHERE memoryId = ?', memoryId);
    const sql = "SELECT id FROM messages WHERE threadId = ? AND record ->> '$.memoryId' = ?";
    for (const { id } of home.db.all<{ id: string }>(sql, room.threadId, memoryId)) {
      changeMessage(home, room.threadId, id, () => ({ memoryId: undefined }));
    }
    tellRoom(home, room.id, 'memory');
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
