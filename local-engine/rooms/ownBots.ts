import { newId } from '../base/ids';
import { cardWords, sayLine } from '../base/words/wording';
import { guestIn, type Workspace } from '../context';
import { findRoom, tellRoom } from '../homes/rooms';
import { addMessage, changeMessage } from '../homes/threads/messages';
import { enqueue, leaveQueue } from '../homes/threads/queue';
import { findRequest } from '../homes/threads/requests';
import { findThread } from '../homes/threads/threads';
import type { CardRecord } from '../wire';
import { type Place, personAsLine } from './people';
import { bringBot, listRoomBots, type Payer, type RoomBot, setPayer } from './roomBots';

const introductions = {
  /** The host has agreed to pay. */
  agreed: 'I belong to {person}, and {host} pays for my answers here.',
  bot_owner: 'I belong to {person}, who pays for my answers here.',
  room: 'I belong to {person}, who pays for my answers here until {host} agrees to.',
};

/** In a room all that a bot says belongs to a turn, also what nobody has asked for. */
function beginTurn({ home, room: { threadId } }: Place, botId: string): string {
  const id = enqueue(home, { botId, threadId, text: '' });
  leaveQueue(home, id, 'sent');
  const now = home.clock.now();
  home.db.run(
    `INSERT INTO turns (id, accountId, botId, threadId, state, startedAt, endedAt, afterId, guestId)
      VALUES (?, ?, ?, ?, 'done', ?, ?, ?, ?)`,
    id,
    home.accountId,
    botId,
    threadId,
    now,
    now,
    findThread(home, threadId).leafId,
    guestIn(home) ?? null,
  );
  return id;
}

function sayWhoPays(home: Workspace, { ownerId }: RoomBot, who: keyof typeof introductions) {
  const host = personAsLine(home, findRoom(home, home.accountId).ownerId);
  const values = { person: personAsLine(home, ownerId), host };
  const wording = { text: introductions[who], values };
  return { text: sayLine(home, wording), wording };
}

/** The bot says whose it is and who pays. If that is to be the room, its admins are asked. */
function introduce(place: Place, there: RoomBot, payer: Payer): void {
  const { home, room } = place;
  const { bot, grant } = there;
  const card = {
    ...cardWords(home, {
      text: 'Pay for {bot} in this room?',
      values: { bot: bot.settings.name },
    }),
    tool: 'join_room',
    requestId: newId(),
    requestType: 'permission' as const,
    options: ['Allow', 'Deny'],
    roomWish: { grantId: grant.id, payer },
    allowSession: false,
  };
  addMessage(home, room.threadId, {
    role: 'bot',
    turnId: beginTurn(place, bot.id),
    ...sayWhoPays(home, there, payer),
    ...(payer === 'room' && { card }),
  });
}

/** Brings a bot of a member who does not look after the room. It spends nothing of others before they
 * have agreed. */
export function bringAsMember(place: Place, botId: string, payer: Payer): void {
  const { home } = place;
  const find = () => listRoomBots(home).find(({ id }) => id === botId);
  if (find()?.payer === payer) return;
  home.db.transaction(() => {
    bringBot(place, botId, 'bot_owner');
    const there = find();
    if (there) introduce(place, there, payer);
  });
}

/** The admins of a room have answered whether it pays for a bot. What the bot has said of it follows. */
export function answerForRoom(home: Workspace, grantId: string, card: CardRecord): void {
  const there = listRoomBots(home).find(({ grant }) => grant.id === grantId);
  const { threadId } = findRoom(home, home.accountId);
  const request = findRequest(home, threadId, card.requestId ?? '');
  if (!there || !request) return;
  const isAgreed = card.answered === 'Allow';
  if (isAgreed) setPayer(home, there.grant, 'room');
  const said = sayWhoPays(home, there, isAgreed ? 'agreed' : 'bot_owner');
  changeMessage(home, threadId, request.messageId, () => ({ ...said, card: undefined }));
  tellRoom(home, home.accountId, 'participant', { participantId: there.id });
}
