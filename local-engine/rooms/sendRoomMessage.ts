import { findAddressees } from '../../src/engine/roomAddressees';
import { ApiError, notFound } from '../base/http/apiError';
import { translate } from '../base/texts/language';
import { startNextQueued } from '../bot/turn/receiveMessage';
import type { Workspace } from '../context';
import type { MessageRecord } from '../wire';
import { findFileByPath, toAttachment } from '../workspaces/files/files';
import { publishRoomEvent } from '../workspaces/rooms';
import { addMessage, findMessageBySendId, listMessages } from '../workspaces/threads/messages';
import { enqueue } from '../workspaces/threads/queue';
import { pickBot } from './pickBot';
import { listRoomBots, type RoomBot } from './roomBots';
import { isRoomBudgetUsedUp } from './roomBudget';
import { saveMentions } from './roomInbox';
import { listMembers, type RoomContext } from './roomMembers';
import { RoomMessageSerializer } from './roomMessageSerializer';
import { listQueuedTurns } from './turnRows';

export interface NewRoomMessage {
  text: string;
  /** Ids of bots and people. */
  mentions: string[];
  /** Paths of files that were uploaded to the room. */
  files: string[];
  /** An idempotency key: a message that is sent again with the same key is stored once. */
  clientMessageId: string;
}

/**
 * Returns the bots that answer a message. Mentioned bots always do, and none does if only people
 * are mentioned. Without a mention a message is for the people in the room. If the sender is
 * alone with bots, the best matching bot answers.
 */
function selectBots(
  { workspace, room }: RoomContext,
  { text, mentions }: NewRoomMessage,
): RoomBot[] {
  const bots = listRoomBots(workspace);
  const mentioned = bots.filter(({ id }) => mentions.includes(id));
  // Even without a budget the mentioned bots get a turn, in which they say that the budget is
  // used up. While the room is paused, the turns wait.
  if (mentioned.length > 0) return mentioned;
  const people = listMembers(workspace, room);
  if (people.some(({ id }) => mentions.includes(id))) return [];
  const botNames = bots.map(({ id, bot }) => ({ id, name: bot.settings.name }));
  const addressees = findAddressees(text, { people, bots: botNames }, workspace.person);
  if (addressees) return bots.filter(({ id }) => addressees.includes(id));
  if (room.settings.routing === 'mention_only') return [];
  const isBudgetUsedUp = isRoomBudgetUsedUp(workspace, room);
  const affordableBots = bots.filter(({ payer }) => payer === 'bot_owner' || !isBudgetUsedUp);
  const picked = pickBot(workspace, room, affordableBots, text);
  return picked ? [picked] : [];
}

const NO_BOT_HINT =
  'There is no bot in this room to answer that. Add one with the button at the top right.';
/** The hint appears again after this many messages. */
const REPEAT_HINT_AFTER = 20;

function addNoBotHint({ workspace, room }: RoomContext, { text, mentions }: NewRoomMessage): void {
  const { threadId } = room;
  const people = listMembers(workspace, room);
  if (listRoomBots(workspace).length > 0 || people.some(({ id }) => mentions.includes(id))) return;
  // Among several people a question is meant for people, unless it mentions a name that is not in
  // the room.
  if (!(people.length > 1 ? /(?<!\S)@\p{L}/u : /[?？]/).test(text)) return;
  const { messages } = listMessages(workspace, threadId, REPEAT_HINT_AFTER);
  const hasHint = messages.some(({ role, notice }) => role === 'bot' && notice);
  const hint = translate(workspace, NO_BOT_HINT);
  if (!hasHint)
    addMessage(workspace, threadId, {
      role: 'bot',
      text: hint,
      wording: { text: NO_BOT_HINT },
      notice: hint,
    });
}

/** Only uploads of people can be attached. Files of the room's bots are skipped. */
const toAttachments = (workspace: Workspace, paths: string[]) =>
  paths.flatMap((path) => {
    const file = findFileByPath(workspace, path);
    return file && file.botId === null ? [toAttachment(file)] : [];
  });

export function sendRoomMessage(context: RoomContext, input: NewRoomMessage) {
  const { workspace, room } = context;
  const { text, files, clientMessageId } = input;
  const sendId = `${workspace.person} ${clientMessageId}`;
  return workspace.db.transaction(() => {
    const existing = findMessageBySendId(workspace, sendId)?.message;
    if (existing && existing.text !== text) {
      const errorText = 'This message was already sent with another text.';
      throw new ApiError(409, 'message_changed', errorText, 'clientMessageId');
    }
    const answeringBots = existing ? [] : selectBots(context, input);
    const attachments = existing ? [] : toAttachments(workspace, files);
    if (!existing && !text && attachments.length === 0) throw notFound('file');
    const content = { text, sendId, ...(attachments.length > 0 && { attachments }) };
    const message = existing ?? addMessage(workspace, room.threadId, { ...content, role: 'user' });
    if (!existing) {
      saveMentions(context, message.id, input.mentions);
      for (const { bot } of answeringBots) queueAnswer(context, bot.id, message);
      startNextQueued(workspace, room.threadId);
      addNoBotHint(context, input);
    }
    return describeSentMessage(context, message);
  });
}

export function queueAnswer(
  { workspace, room }: RoomContext,
  botId: string,
  { id, text }: MessageRecord,
): string {
  const { threadId } = room;
  // The practice bot recognises a task by its first words, so leading mentions are removed.
  // Models read the message itself.
  const task = text.replace(/^(@\S+\s+)+/, '');
  const turnId = enqueue(workspace, { botId, threadId, text: task, replyToId: id });
  // Shows all members that an answer is on its way.
  publishRoomEvent(workspace, room.id, 'message', { turnId });
  return turnId;
}

const firstTurnAfter = ({ db }: Workspace, threadId: string, messageId: string) =>
  db.first<{ id: string }>(
    `SELECT id FROM queue WHERE threadId = ? AND replyToId = ? AND state <> 'removed' ORDER BY seq`,
    threadId,
    messageId,
  )?.id;

function describeSentMessage({ workspace, room }: RoomContext, { id }: MessageRecord) {
  const serializer = new RoomMessageSerializer(workspace, room);
  const message = serializer.find(id);
  const turnId = firstTurnAfter(workspace, room.threadId, id);
  const reply = turnId && serializer.findReply(turnId);
  const sent = { message, seqNo: message?.seqNo };
  if (!reply || !('turnState' in reply)) return sent;
  const { turnState: status, authorName: botName, payerLabel, nextName } = reply;
  const queuePos = listQueuedTurns(workspace, room).findIndex((turn) => turn.id === turnId) + 1;
  return { ...sent, turnId, status, botName, payerLabel, ...(queuePos && { queuePos, nextName }) };
}
