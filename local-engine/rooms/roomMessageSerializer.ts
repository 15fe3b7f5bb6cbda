import { hashOf } from '../base/ids';
import { translate } from '../base/texts/language';
import { formatLine } from '../base/texts/translatableText';
import type { Workspace } from '../context';
import type { CardRecord } from '../wire';
import type { Room } from '../workspaces/rooms';
import { withFileNames, withoutAttachmentTags } from '../workspaces/threads/attachments';
import { createNameReader } from './memberNames';
import { getBotName, listRoomBots, type RoomBot } from './roomBots';
import {
  findRoomMessage,
  listRoomMessages,
  listTurnMessages,
  type RoomMessage,
} from './roomMessages';
import { findTurn, listQueuedTurns, listTurns, type TurnRow } from './turnRows';

/** The client shows everything that a bot says in one turn as one message with this id. */
export const replyIdOf = (turnId: string): string => `turn-${turnId}`;

const EXTRA_MESSAGES = 10;

const RESTORED_NAME = '{name}, from a backup';

const turnStates = {
  waiting: 'queued',
  running: 'working',
  done: 'done',
  stopped: 'stopped',
  broken: 'failed',
} as const;

/** Hashes what a card asks for, independent of the language in which it was shown. */
export const hashCard = ({ title, subtitle = '', words }: CardRecord): string =>
  hashOf(words ? JSON.stringify(words) : `${title}\n${subtitle}`).slice(0, 32);

/** Everybody reads what a card asks for, also while only the owner of a service may answer. */
function fullTextOf(message: RoomMessage): string {
  const { title, subtitle } = message.card ?? message.ownerAsked?.card ?? {};
  const text = withFileNames(message);
  const isNamed = title !== undefined && text.includes(title);
  return [text, !isNamed && title, subtitle].filter(Boolean).join('\n\n');
}

export const isAwaitingDecision = ({ card, ownerAsked }: RoomMessage): boolean =>
  card
    ? card.requestType === 'permission' && !card.answered && !card.autoApplied && !card.stopped
    : ownerAsked !== undefined;

/**
 * Converts stored messages of a room to the format of the API: one for each message of a person,
 * and one for each turn of a bot. The result depends on the reader's language, but not on the
 * reader.
 */
export class RoomMessageSerializer {
  private readonly readName: ReturnType<typeof createNameReader>;
  private readonly bots: RoomBot[];

  constructor(
    private readonly workspace: Workspace,
    private readonly room: Room,
  ) {
    this.readName = createNameReader(workspace);
    this.bots = listRoomBots(workspace);
  }

  /** Oldest first. */
  listLatest(limit: number, before = Number.POSITIVE_INFINITY) {
    const { workspace, room } = this;
    const stored = listRoomMessages(workspace, room, limit, before);
    const [first, last] = [stored[0], stored.at(-1)];
    const positions = new Map(stored.map(({ id, position }) => [id, position]));
    const messagesByTurn = new Map<string, RoomMessage[]>();
    for (const message of stored) {
      const { turnId } = message;
      if (turnId) messagesByTurn.set(turnId, [...(messagesByTurn.get(turnId) ?? []), message]);
    }
    const userMessages = stored
      .filter(({ turnId }) => !turnId)
      .map((message) => this.message(message));
    const replies = listTurns(
      workspace,
      room,
      [...messagesByTurn.keys()],
      [...positions.keys()],
    ).map((turn) => {
      const isAtEdge = [first?.turnId, last?.turnId].includes(turn.id);
      const complete = isAtEdge ? undefined : messagesByTurn.get(turn.id);
      const messages = complete ?? listTurnMessages(workspace, room, turn);
      return this.serializeReply(turn, messages, positions.get(turn.afterId ?? ''));
    });
    // A reply is placed at its last message, which may belong to another page.
    const isOnPage = ({ seqNo }: { seqNo: number }) =>
      seqNo >= (first?.position ?? 0) && seqNo < before;
    const all = [...userMessages, ...replies.filter(isOnPage)];
    return all.sort((one, other) => one.seqNo - other.seqNo);
  }

  /** Returns the messages from this id up to a position, with a few earlier ones. */
  listSince(id: string, before: number) {
    const turn = findTurn(this.workspace, this.room, id.replace(/^turn-/, ''));
    const first = turn ? this.findReply(turn.id) : this.find(id);
    if (!first || first.seqNo >= before) return [];
    return this.listLatest(Math.ceil(before - first.seqNo) + EXTRA_MESSAGES, before);
  }

  /** Finds a message by its stored id. For a message of a bot's turn it returns the whole reply. */
  find(id: string) {
    const found = findRoomMessage(this.workspace, this.room, id);
    if (!found) return undefined;
    return found.turnId ? this.findReply(found.turnId) : this.message(found);
  }

  findReply(turnId: string) {
    const { workspace, room } = this;
    const turn = findTurn(workspace, room, turnId);
    if (!turn) return undefined;
    const after = turn.afterId ? findRoomMessage(workspace, room, turn.afterId) : undefined;
    return this.serializeReply(turn, listTurnMessages(workspace, room, turn), after?.position);
  }

  findRoomBot({ botId }: Pick<TurnRow, 'botId'>): RoomBot | undefined {
    return this.bots.find(({ bot }) => bot.id === botId);
  }

  getName(person: string): string {
    return formatLine(this.workspace, this.readName(person));
  }

  private message(message: RoomMessage) {
    const { id, position, at, role, authorId, from, memoryId, attachments = [] } = message;
    const idStart = `${authorId} `;
    const isPerson = role === 'user' && (authorId !== undefined || from !== undefined);
    // `from` is set for messages that a bot wrote before its chat was shared.
    const bot = from && this.findRoomBot({ botId: authorId ?? '' });
    return {
      id,
      seqNo: position,
      at,
      authorKind: isPerson ? 'person' : from ? 'bot' : 'system',
      authorName: this.getAuthorName(message, bot),
      ...(isPerson && authorId && { authorId }),
      ...(message.sendId?.startsWith(idStart) && {
        clientMessageId: message.sendId.slice(idStart.length),
      }),
      text: isPerson ? withoutAttachmentTags(message.text) : fullTextOf(message),
      ...(isPerson &&
        attachments.length > 0 && { files: attachments.map(({ name, kind }) => ({ name, kind })) }),
      ...(memoryId && { savedToMemory: true, memoryId }),
    };
  }

  private getAuthorName({ role, authorId, from }: RoomMessage, bot: RoomBot | undefined): string {
    if (from?.isRestored) return translate(this.workspace, RESTORED_NAME, { name: from.name });
    if (role === 'user' && authorId !== undefined) return this.getName(authorId);
    return bot?.handle ?? from?.name ?? this.room.settings.title;
  }

  private serializeReply(turn: TurnRow, turnMessages: RoomMessage[], after = 0) {
    const { workspace } = this;
    const { id, botId, askedBy, stoppedBy, partialText } = turn;
    const bot = this.findRoomBot(turn);
    const running = workspace.turns.get(this.room.threadId);
    const unsavedText = running?.id === id ? running.draft.text : partialText;
    const texts = turnMessages.filter(({ kind }) => kind === 'text');
    const last = texts.at(-1);
    const openRequest = turn.state === 'done' ? turnMessages.find(isAwaitingDecision) : undefined;
    // Only a bot that is still in the room can repeat an answer that has failed.
    const state = turn.state === 'broken' && !bot ? 'stopped' : turn.state;
    const memoryId = turn.memoryId ?? turnMessages.find((one) => one.memoryId)?.memoryId;
    return {
      id: replyIdOf(id),
      seqNo: last?.position ?? after + 0.5,
      at: last?.at ?? turn.askedAt ?? workspace.clock.now(),
      authorKind: 'bot',
      authorName: bot?.handle ?? `@${getBotName(workspace, botId)}`,
      authorId: bot?.id ?? botId,
      text: [...texts.map(fullTextOf), unsavedText].filter(Boolean).join('\n\n'),
      turnId: id,
      turnState: openRequest ? 'awaiting_owner' : turnStates[state],
      ...(askedBy && { turnBy: this.getName(askedBy) }),
      ...(stoppedBy && { stoppedBy: this.getName(stoppedBy) }),
      ...(turn.state === 'waiting' && { nextName: this.nextName() }),
      ...(bot && { payerLabel: bot.payer === 'room' ? 'room' : this.getName(bot.ownerId) }),
      ...(openRequest && { decision: this.decision(openRequest, bot) }),
      ...(memoryId && { savedToMemory: true, memoryId }),
    };
  }

  private nextName(): string | undefined {
    const [next] = listQueuedTurns(this.workspace, this.room);
    return next && this.findRoomBot(next)?.handle;
  }

  /**
   * The owner of a connected service decides about its use. All other requests are for the admins
   * of the room.
   */
  private decision({ card, ownerAsked }: RoomMessage, bot: RoomBot | undefined) {
    const shownCard = ownerAsked?.card ?? card;
    const ownerId = ownerAsked && bot ? bot.ownerId : this.room.ownerId;
    return {
      approvalId: ownerAsked?.wishId ?? card?.requestId,
      ...(ownerAsked && { kind: 'tool' }),
      ownerName: this.getName(ownerId),
      ...(shownCard && { operationHash: hashCard(shownCard) }),
    };
  }
}
