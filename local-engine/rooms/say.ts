import { findAddressees } from '../../src/engine/roomAddressees';
import { notFound, Refusal } from '../base/http/refusal';
import { phrase } from '../base/words/language';
import { startNext } from '../bot/turn/conversation';
import type { Workspace } from '../context';
import { attachmentOf, findFileByPath } from '../homes/files/files';
import { tellRoom } from '../homes/rooms';
import { addMessage, findMessageBySend, pageOfMessages } from '../homes/threads/messages';
import { enqueue } from '../homes/threads/queue';
import type { MessageRecord } from '../wire';
import { isUsedUp } from './budget';
import { MessageTeller } from './describeMessages';
import { listMembers, type Place } from './people';
import { pickBot } from './pickBot';
import { listRoomBots, type RoomBot } from './roomBots';
import { listWaiting } from './turnRows';
import { noteMentions } from './waiting';

export interface Saying {
  text: string;
  /** The bots and people whom the message names. */
  mentions: string[];
  /** The paths of files that the home of the room was given. */
  files: string[];
  /** The key of the message: sent again it is the same. */
  clientMessageId: string;
}

/** Who answers: the bots that are named, nobody when only people are. What is said to nobody in company
 * is for people; to somebody who is alone there the bot answers that fits best. */
function whoAnswers({ home, room }: Place, { text, mentions }: Saying): RoomBot[] {
  const bots = listRoomBots(home);
  const named = bots.filter(({ id }) => mentions.includes(id));
  // Also without a budget: then they say that it is used up. In a paused room they wait.
  if (named.length > 0) return named;
  const people = listMembers(home, room);
  if (people.some(({ id }) => mentions.includes(id))) return [];
  const called = bots.map(({ id, bot }) => ({ id, name: bot.settings.name }));
  const meant = findAddressees(text, { people, bots: called }, home.person);
  if (meant) return bots.filter(({ id }) => meant.includes(id));
  if (room.settings.routing === 'mention_only') return [];
  const isEmpty = isUsedUp(home, room);
  const able = bots.filter(({ payer }) => payer === 'bot_owner' || !isEmpty);
  const picked = pickBot(home, room, able, text);
  return picked ? [picked] : [];
}

const NO_BOT =
  'There is no bot in this room to answer that. Add one with the button at the top right.';
/** So many messages later it is worth saying again. */
const SAID_AGAIN = 20;

/** Tells whoever asks a bot in a room without one how to bring one in. */
function tellWithoutBot({ home, room }: Place, { text, mentions }: Saying): void {
  const { threadId } = room;
  const people = listMembers(home, room);
  if (listRoomBots(home).length > 0 || people.some(({ id }) => mentions.includes(id))) return;
  // In company a question is for people, unless it calls somebody who is not there.
  if (!(people.length > 1 ? /(?<!\S)@\p{L}/u : /[?？]/).test(text)) return;
  const { messages } = pageOfMessages(home, threadId, SAID_AGAIN);
  const isSaid = messages.some(({ role, notice }) => role === 'bot' && notice);
  const line = phrase(home, NO_BOT);
  if (!isSaid)
    addMessage(home, threadId, {
      role: 'bot',
      text: line,
      wording: { text: NO_BOT },
      notice: line,
    });
}

/** What people have given the room. Its bots' own files are no message of theirs. */
const attach = (home: Workspace, paths: string[]) =>
  paths.flatMap((path) => {
    const file = findFileByPath(home, path);
    return file && file.botId === null ? [attachmentOf(file)] : [];
  });

/** Takes a message of a member; the bots that it wakes answer one after the other. */
export function say(place: Place, saying: Saying) {
  const { home, room } = place;
  const { text, files, clientMessageId } = saying;
  const sendId = `${home.person} ${clientMessageId}`;
  return home.db.transaction(() => {
    const known = findMessageBySend(home, sendId)?.message;
    if (known && known.text !== text) {
      const words = 'This message was already sent with another text.';
      throw new Refusal(409, 'message_changed', words, 'clientMessageId');
    }
    const hearers = known ? [] : whoAnswers(place, saying);
    const attachments = known ? [] : attach(home, files);
    if (!known && !text && attachments.length === 0) throw notFound('file');
    const said = { text, sendId, ...(attachments.length > 0 && { attachments }) };
    const message = known ?? addMessage(home, room.threadId, { ...said, role: 'user' });
    if (!known) {
      noteMentions(place, message.id, saying.mentions);
      for (const { bot } of hearers) ask(place, bot.id, message);
      startNext(home, room.threadId);
      tellWithoutBot(place, saying);
    }
    return describeSent(place, message);
  });
}

/** Lets a bot answer a message as soon as it is its turn. */
export function ask({ home, room }: Place, botId: string, { id, text }: MessageRecord): string {
  const { threadId } = room;
  // The practice bot knows its tasks by how they begin. Models read the message itself.
  const task = text.replace(/^(@\S+\s+)+/, '');
  const turnId = enqueue(home, { botId, threadId, text: task, replyToId: id });
  // It shows everybody that an answer is coming.
  tellRoom(home, room.id, 'message', { turnId });
  return turnId;
}

const firstTurnAfter = ({ db }: Workspace, threadId: string, messageId: string) =>
  db.first<{ id: string }>(
    `SELECT id FROM queue WHERE threadId = ? AND replyToId = ? AND state <> 'removed' ORDER BY seq`,
    threadId,
    messageId,
  )?.id;

function describeSent({ home, room }: Place, { id }: MessageRecord) {
  const teller = new MessageTeller(home, room);
  const message = teller.find(id);
  const turnId = firstTurnAfter(home, room.threadId, id);
  const reply = turnId && teller.findReply(turnId);
  const sent = { message, seqNo: message?.seqNo };
  if (!reply || !('turnState' in reply)) return sent;
  const { turnState: status, authorName: botName, payerLabel, nextName } = reply;
  const queuePos = listWaiting(home, room).findIndex((turn) => turn.id === turnId) + 1;
  return { ...sent, turnId, status, botName, payerLabel, ...(queuePos && { queuePos, nextName }) };
}
