import { notFound } from '../base/http/refusal';
import { cardWords } from '../base/words/wording';
import { type Workspace, workspaceOf } from '../context';
import { findBot } from '../homes/bots/bots';
import { lookUpRoom, tellRoom } from '../homes/rooms';
import { putBeforeOwner } from '../sharing/askOwner';
import { lookUpLent } from '../sharing/grants';
import { changeInvite, readInviteOf } from '../sharing/invites';
import type { CardRecord } from '../wire';
import { listKnown } from './directory';
import { answerForRoom } from './ownBots';
import { type Place, personAsLine } from './people';
import { lendTo, listRoomBots, type Payer, setPayer, termsForRoom } from './roomBots';

/** What the owner of a bot is asked for by a room. */
interface RoomWish {
  grantId: string;
  payer: Payer;
}

const questions = {
  room: '**{person}** wants me in the room “{room}”. With your yes I bring along what you have told me, and {host} pays for my answers there.',
  bot_owner:
    '**{person}** wants me in the room “{room}”. With your yes I bring along what you have told me, and you pay for my answers there.',
};

/** Brings a bot of somebody else into the room. Until its owner agrees it comes with its name alone, and
 * the room pays. */
export function borrowBot({ home, room }: Place, botId: string, payer: Payer): void {
  const asker = workspaceOf(home, home.person);
  const known = listKnown(asker).find(({ id, kind }) => id === botId && kind === 'bot');
  if (!known?.ownerId) throw notFound('bot');
  const owner = workspaceOf(home, known.ownerId);
  const bot = findBot(owner, botId);
  home.db.transaction(() => {
    const terms = { ...termsForRoom(owner, bot), computer: null, tellsHost: false };
    const there = listRoomBots(home).find(({ id }) => id === botId);
    const grant = there?.grant ?? lendTo(home, owner, botId, terms);
    if (!there) setPayer(home, grant, 'room');
    const roomWish: RoomWish = { grantId: grant.id, payer };
    const { title } = room.settings;
    const names = {
      person: personAsLine(home, home.person),
      host: personAsLine(home, room.ownerId),
      room: title,
    };
    // What the room pays for is paid by its owner.
    const question = questions[room.ownerId === owner.accountId ? 'bot_owner' : payer];
    putBeforeOwner(
      owner,
      botId,
      { text: question, values: names },
      {
        ...cardWords(owner, { text: 'Work in the room “{room}”?', values: { room: title } }),
        tool: 'join_room',
        roomWish,
      },
    );
    tellRoom(home, room.id, 'participant', { participantId: botId });
  });
}

/** Does in the room what the owner of a bot, or whoever looks after the room, has agreed to. */
export function answerRoom(owner: Workspace, card: CardRecord): void {
  const { grantId, payer } = card.roomWish as RoomWish;
  if (lookUpRoom(owner, owner.accountId)) {
    answerForRoom(owner, grantId, card);
    return;
  }
  if (card.answered !== 'Allow') return;
  const grant = lookUpLent(owner, grantId);
  if (!grant) return;
  const invite = readInviteOf(owner, grant.inviteId);
  const terms = termsForRoom(owner, findBot(owner, invite.botId));
  changeInvite(owner, invite, { terms });
  setPayer(workspaceOf(owner, grant.guestId), grant, payer);
  tellRoom(owner, grant.guestId, 'participant', { participantId: invite.botId });
}
