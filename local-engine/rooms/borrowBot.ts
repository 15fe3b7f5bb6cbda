import { notFound } from '../base/http/apiError';
import { createCardText } from '../base/texts/translatableText';
import { type Workspace, workspaceOf } from '../context';
import { changeInvite, requireInvite } from '../sharing/botInvites';
import { findLentGrant, getGrantState } from '../sharing/grants';
import { sendCardToOwner } from '../sharing/ownerRequest';
import type { CardRecord } from '../wire';
import { requireBot } from '../workspaces/bots/bots';
import { findRoom, publishRoomEvent } from '../workspaces/rooms';
import { alreadyDecided } from '../workspaces/threads/userRequests';
import type { DirectoryEntry } from './directory';
import { applyPayerDecision } from './memberBots';
import { getRoomTerms, lendBotToRoom, listRoomBots, type Payer, setPayer } from './roomBots';
import { getTranslatableName, type RoomContext } from './roomMembers';

/** A request to let a bot work in a room. Its card stores it as `roomWish`. */
interface RoomBotRequest {
  grantId: string;
  payer: Payer;
}

const requestTexts = {
  room: "**{person}** wants me in the room “{room}”. If you agree, I'll bring your instructions with me, and {host} pays for my answers there.",
  bot_owner:
    "**{person}** wants me in the room “{room}”. If you agree, I'll bring your instructions with me, and you pay for my answers there.",
};

/**
 * Adds another person's bot to the room. Until its owner agrees, the bot brings no instructions
 * and no services, and the room pays.
 */
export function borrowBot(
  { workspace, room }: RoomContext,
  { id: botId, ownerId }: DirectoryEntry,
  payer: Payer,
): void {
  if (!ownerId) throw notFound('bot');
  const owner = workspaceOf(workspace, ownerId);
  const bot = requireBot(owner, botId);
  workspace.db.transaction(() => {
    const terms = { ...getRoomTerms(owner, bot), computer: null, tellsHost: false };
    const existing = listRoomBots(workspace).find(({ id }) => id === botId);
    const grant = existing?.grant ?? lendBotToRoom(workspace, owner, botId, terms);
    if (!existing) setPayer(workspace, grant, 'room');
    const roomWish: RoomBotRequest = { grantId: grant.id, payer };
    const { title } = room.settings;
    const names = {
      person: getTranslatableName(workspace, workspace.person),
      host: getTranslatableName(workspace, room.ownerId),
      room: title,
    };
    // If the room is to pay, its owner pays. An owner who lends a bot to their own room therefore
    // pays in both cases.
    const question = requestTexts[room.ownerId === owner.accountId ? 'bot_owner' : payer];
    sendCardToOwner(
      owner,
      botId,
      { text: question, values: names },
      {
        ...createCardText(owner, { text: 'Work in the room “{room}”?', values: { room: title } }),
        tool: 'join_room',
        roomWish,
      },
    );
    publishRoomEvent(workspace, room.id, 'participant', { participantId: botId });
  });
}

/** Applies the answer that the owner of the bot, or an admin of the room, has given on the card. */
export function applyRoomAnswer(owner: Workspace, card: CardRecord): void {
  const { grantId, payer } = card.roomWish as RoomBotRequest;
  if (findRoom(owner, owner.accountId)) {
    applyPayerDecision(owner, grantId, card);
    return;
  }
  if (card.answered !== 'Allow') return;
  const grant = findLentGrant(owner, grantId);
  const invite = grant && requireInvite(owner, grant.inviteId);
  if (!invite || getGrantState(grant, invite, owner.clock.now()) === 'ended') {
    throw alreadyDecided();
  }
  const terms = getRoomTerms(owner, requireBot(owner, invite.botId));
  changeInvite(owner, invite, { terms });
  setPayer(workspaceOf(owner, grant.guestId), grant, payer);
  publishRoomEvent(owner, grant.guestId, 'participant', { participantId: invite.botId });
}
