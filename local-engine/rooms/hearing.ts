import type { Turn } from '../bot/turn/turn';
import { lookUpRoom } from '../homes/rooms';
import type { MessageRecord } from '../wire';
import { listMembers, nameOfPerson } from './people';
import { listRoomBots, nameOfBot } from './roomBots';

type Hearer = Pick<Turn, 'w' | 'botId' | 'threadId'>;

/** Others write while a bot answers: each of its answers follows right after what it was asked. */
function besideAnswers({ w, id, botId, threadId }: Turn, talk: MessageRecord[]): MessageRecord[] {
  const rows = w.db.all<{ id: string; replyToId: string }>(
    'SELECT id, replyToId FROM queue WHERE threadId = ? AND botId = ? AND replyToId IS NOT NULL',
    threadId,
    botId,
  );
  const questions = new Map(rows.map((row) => [row.id, row.replyToId]));
  const ordered: MessageRecord[] = [];
  const putLast = (turnId = '') => {
    const place = ordered.findLastIndex((message) => message.id === questions.get(turnId));
    if (place >= 0) ordered.push(...ordered.splice(place, 1));
    // All that it says in one turn follows the same question.
    questions.delete(turnId);
  };
  for (const message of talk) {
    if (message.authorId === botId) putLast(message.turnId);
    ordered.push(message);
  }
  putLast(id);
  return ordered;
}

/** The talk of a room as one of its bots hears it: what others say begins with who says it, and what
 * other bots do stays out. Elsewhere the talk as it is. */
export function heardBy(turn: Turn, branch: MessageRecord[]): MessageRecord[] {
  const { w, botId } = turn;
  if (!lookUpRoom(w, w.accountId)) return branch;
  const heard = branch.flatMap((message): MessageRecord[] => {
    const { id, at, parentId, role, kind, text, authorId, from, attachments } = message;
    const said = { id, at, parentId, kind: 'text', role: 'user' as const };
    if (role === 'user') {
      const restored = from && `${from.name} (from a backup)`;
      const who = authorId ? nameOfPerson(w, authorId) : (restored ?? 'Planned');
      return [{ ...said, text: `${who}: ${text}`, ...(attachments && { attachments }) }];
    }
    if (authorId === botId) return [message];
    if (kind !== 'text' || !text.trim()) return [];
    const who = from?.name ?? (authorId ? nameOfBot(w, authorId) : 'A bot');
    return [{ ...said, text: `${who} (a bot): ${text}` }];
  });
  return besideAnswers(turn, heard);
}

/** What a bot has to know of the room in which it speaks. */
export function tellOfRoom({ w, botId }: Hearer): string {
  const room = lookUpRoom(w, w.accountId);
  if (!room) return '';
  const people = listMembers(w, room).map(({ name }) => name);
  const bots = listRoomBots(w).filter(({ bot }) => bot.id !== botId);
  return `You speak in the room “${room.settings.title}”, in which several people read you: ${people.join(', ')}. ${
    bots.length > 0 ? `Other bots there: ${bots.map(({ handle }) => handle).join(', ')}. ` : ''
  }Each of their messages begins with who wrote it; yours do not. Answer the last one in plain text, without Markdown, which nobody sees there as more than its signs, and write no pages or apps: nobody can run them there. Nor can you do anything there on a schedule: for that people ask a bot in a chat of their own.`;
}
