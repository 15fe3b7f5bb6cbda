/*
 * Lets a member bring a bot into a room and settles who pays for its answers. `addBotAsMember`
 * adds it at the member's cost and posts an introduction, which carries a permission card if the
 * room is asked to pay. `applyPayerDecision` finds the same bot by its grant, switches the payer
 * if the card was answered with "Allow", and rewrites that introduction without the card.
 */
import { newId } from '../base/ids';
import { createCardText, formatLine } from '../base/texts/translatableText';
import { guestIdOf, type Workspace } from '../context';
import type { CardRecord } from '../wire';
import { publishRoomEvent, requireRoom } from '../workspaces/rooms';
import { addMessage, changeMessage } from '../workspaces/threads/messages';
import { closeQueueItem, enqueue } from '../workspaces/threads/queue';
import { requireThread } from '../workspaces/threads/threads';
import { findRequest } from '../workspaces/threads/userRequests';
import { addBotToRoom, listRoomBots, type Payer, type RoomBot, setPayer } from './roomBots';
import { getTranslatableName, type RoomContext } from './roomMembers';

/**
 * The keys are states, not just payers: "room" means that payment was asked for but not granted
 * yet, "agreed" that it was.
 */
const introductions = {
  agreed: 'I belong to {person}, and {host} pays for my answers here.',
  bot_owner: 'I belong to {person}, who pays for my answers here.',
  room: 'I belong to {person}, who pays for my answers here until {host} agrees to.',
};

/**
 * Each bot message in a room belongs to a turn. Messages that no person asked for get a turn that
 * is already finished.
 */
function createFinishedTurn({ workspace, room: { threadId } }: RoomContext, botId: string): string {
  // The turn takes over the id of this queue item. The item is closed at once, because its empty
  // text asks for no answer.
  const id = enqueue(workspace, { botId, threadId, text: '' });
  closeQueueItem(workspace, id, 'sent');
  const now = workspace.clock.now();
  // Start and end are the same moment. The current last message is read here, before the
  // introduction itself is added to the thread.
  workspace.db.run(
    `INSERT INTO turns (id, accountId, botId, threadId, state, startedAt, endedAt, afterId, guestId)
      VALUES (?, ?, ?, ?, 'done', ?, ?, ?, ?)`,
    id,
    workspace.accountId,
    botId,
    threadId,
    now,
    now,
    requireThread(workspace, threadId).leafId,
    guestIdOf(workspace) ?? null,
  );
  return id;
}

/**
 * Returns the finished text together with its wording and values, so that the same message can be
 * shown to readers of other languages.
 */
function formatIntroduction(
  workspace: Workspace,
  { ownerId }: RoomBot,
  payer: keyof typeof introductions,
) {
  const host = getTranslatableName(workspace, requireRoom(workspace, workspace.accountId).ownerId);
  const values = { person: getTranslatableName(workspace, ownerId), host };
  const wording = { text: introductions[payer], values };
  return { text: formatLine(workspace, wording), wording };
}

/** The bot says who owns it and who pays. If the room is to pay, its admins are asked. */
function postIntroduction(context: RoomContext, roomBot: RoomBot, payer: Payer): void {
  const { workspace, room } = context;
  const { bot, grant } = roomBot;
  const card = {
    ...createCardText(workspace, {
      text: 'Pay for “{bot}” in this room?',
      values: { bot: bot.settings.name },
    }),
    tool: 'join_room',
    requestId: newId(),
    requestType: 'permission' as const,
    options: ['Allow', 'Deny'],
    roomWish: { grantId: grant.id, payer },
    allowSession: false,
  };
  // The card is attached only if the room is to pay. Otherwise `false` is spread, which adds no
  // field.
  addMessage(workspace, room.threadId, {
    role: 'bot',
    turnId: createFinishedTurn(context, bot.id),
    ...formatIntroduction(workspace, roomBot, payer),
    ...(payer === 'room' && { card }),
  });
}

/**
 * Adds a bot of a member who is not an admin. The member pays until an admin agrees that the room
 * does.
 */
export function addBotAsMember(context: RoomContext, botId: string, payer: Payer): void {
  const { workspace } = context;
  // A function rather than a value, because the list must be read again once the bot has been
  // added.
  const find = () => listRoomBots(workspace).find(({ id }) => id === botId);
  // Repeating a request for the current payer posts no second introduction. With "bot_owner" in
  // force, a request for "room" still goes on.
  if (find()?.payer === payer) return;
  workspace.db.transaction(() => {
    // Whatever was asked for, the bot starts at its owner's cost, so the room never pays before
    // someone agrees. The transaction keeps the bot and its introduction together.
    addBotToRoom(context, botId, 'bot_owner');
    const roomBot = find();
    if (roomBot) postIntroduction(context, roomBot, payer);
  });
}

export function applyPayerDecision(workspace: Workspace, grantId: string, card: CardRecord): void {
  const roomBot = listRoomBots(workspace).find(({ grant }) => grant.id === grantId);
  const { threadId } = requireRoom(workspace, workspace.accountId);
  const request = findRequest(workspace, threadId, card.requestId ?? '');
  // The bot or the request may be gone by the time of the decision; then nothing changes.
  if (!roomBot || !request) return;
  // Any other value counts as a no, also a card without an answer.
  const isAgreed = card.answered === 'Allow';
  if (isAgreed) setPayer(workspace, roomBot.grant, 'room');
  const introduction = formatIntroduction(workspace, roomBot, isAgreed ? 'agreed' : 'bot_owner');
  changeMessage(workspace, threadId, request.messageId, () => ({
    ...introduction,
    card: undefined,
  }));
  // Sent after a refusal as well, when the payer stays the same but the message has changed.
  publishRoomEvent(workspace, workspace.accountId, 'participant', { participantId: roomBot.id });
}
