import { hashOf } from '../base/ids';
import { phrase } from '../base/words/language';
import type { Workspace } from '../context';
import type { Room } from '../homes/rooms';
import { withFileNames, withoutTags } from '../homes/threads/attachments';
import type { CardRecord } from '../wire';
import { nameOfPerson } from './people';
import { findPlaced, listPlaced, listPlacedOf, type Placed } from './placed';
import { listRoomBots, nameOfBot, type RoomBot, sayPayer } from './roomBots';
import { listTurns, listWaiting, lookUpTurn, type TurnRow } from './turnRows';

/** Under this id pages know all that a turn says. */
export const idOfReply = (turnId: string): string => `turn-${turnId}`;

const LITTLE = 10;

const RESTORED = '{name}, from a backup';

const states = {
  waiting: 'queued',
  running: 'working',
  done: 'done',
  stopped: 'stopped',
  broken: 'failed',
} as const;

/** What somebody has to allow, in whatever language it was shown to them. */
export const hashOfCard = ({ title, subtitle = '', words }: CardRecord): string =>
  hashOf(words ? JSON.stringify(words) : `${title}\n${subtitle}`).slice(0, 32);

const wordsOf = (message: Placed): string =>
  [withFileNames(message), message.card?.title, message.card?.subtitle]
    .filter(Boolean)
    .join('\n\n');

/** Whether somebody still has to allow what a message proposes. */
export const isOpen = ({ card, ownerAsked }: Placed): boolean =>
  card
    ? card.requestType === 'permission' && !card.answered && !card.autoApplied && !card.stopped
    : ownerAsked !== undefined;

/** Tells the messages of a room as its pages read them: what people write one by one, what a bot says
 * in one turn as one. Of who reads, only the language counts. */
export class MessageTeller {
  private readonly people = new Map<string, string>();
  private readonly bots: RoomBot[];

  constructor(
    private readonly home: Workspace,
    private readonly room: Room,
  ) {
    this.bots = listRoomBots(home);
  }

  /** The latest messages, or the latest before a place; the oldest first. */
  latest(limit: number, before = Number.POSITIVE_INFINITY) {
    const { home, room } = this;
    const placed = listPlaced(home, room, limit, before);
    const [first, last] = [placed[0], placed.at(-1)];
    const places = new Map(placed.map(({ id, place }) => [id, place]));
    const said = new Map<string, Placed[]>();
    for (const message of placed) {
      const { turnId } = message;
      if (turnId) said.set(turnId, [...(said.get(turnId) ?? []), message]);
    }
    const people = placed.filter(({ turnId }) => !turnId).map((message) => this.message(message));
    const replies = listTurns(home, room, [...said.keys()], [...places.keys()]).map((turn) => {
      const isAtEdge = [first?.turnId, last?.turnId].includes(turn.id);
      const inside = isAtEdge ? undefined : said.get(turn.id);
      const messages = inside ?? listPlacedOf(home, room, turn);
      return this.reply(turn, messages, places.get(turn.afterId ?? ''));
    });
    // A reply stands where its last words are, which may be on another page.
    const isHere = ({ seqNo }: { seqNo: number }) => seqNo >= (first?.place ?? 0) && seqNo < before;
    const all = [...people, ...replies.filter(isHere)];
    return all.sort((one, other) => one.seqNo - other.seqNo);
  }

  /** What stands before a place, from a message on that pages know by this id, with a little before it. */
  since(id: string, before: number) {
    const turn = lookUpTurn(this.home, this.room, id.replace(/^turn-/, ''));
    const first = turn ? this.findReply(turn.id) : this.find(id);
    if (!first || first.seqNo >= before) return [];
    return this.latest(Math.ceil(before - first.seqNo) + LITTLE, before);
  }

  /** One message as it stands now, or the whole reply that it belongs to. */
  find(id: string) {
    const found = findPlaced(this.home, this.room, id);
    if (!found) return undefined;
    return found.turnId ? this.findReply(found.turnId) : this.message(found);
  }

  findReply(turnId: string) {
    const { home, room } = this;
    const turn = lookUpTurn(home, room, turnId);
    if (!turn) return undefined;
    const after = turn.afterId ? findPlaced(home, room, turn.afterId) : undefined;
    return this.reply(turn, listPlacedOf(home, room, turn), after?.place);
  }

  botOf({ botId }: Pick<TurnRow, 'botId'>): RoomBot | undefined {
    return this.bots.find(({ bot }) => bot.id === botId);
  }

  nameOf(person: string): string {
    const name = this.people.get(person) ?? nameOfPerson(this.home, person);
    this.people.set(person, name);
    return name;
  }

  private message(message: Placed) {
    const { id, place, at, role, authorId, from, memoryId, attachments = [] } = message;
    const isPerson = role === 'user' && (authorId !== undefined || from !== undefined);
    // What a bot had said before its chat was shared.
    const bot = from && this.botOf({ botId: authorId ?? '' });
    return {
      id,
      seqNo: place,
      at,
      authorKind: isPerson ? 'person' : from ? 'bot' : 'system',
      authorName: this.nameOfAuthor(message, bot),
      ...(isPerson && authorId && { authorId }),
      text: isPerson ? withoutTags(message.text) : wordsOf(message),
      ...(isPerson &&
        attachments.length > 0 && { files: attachments.map(({ name, kind }) => ({ name, kind })) }),
      ...(memoryId && { savedToMemory: true, memoryId }),
    };
  }

  private nameOfAuthor({ role, authorId, from }: Placed, bot: RoomBot | undefined): string {
    if (from?.isRestored) return phrase(this.home, RESTORED, { name: from.name });
    if (role === 'user' && authorId !== undefined) return this.nameOf(authorId);
    return bot?.handle ?? from?.name ?? this.room.settings.title;
  }

  private reply(turn: TurnRow, said: Placed[], after = 0) {
    const { home } = this;
    const { id, botId, askedBy, stoppedBy, partialText } = turn;
    const bot = this.botOf(turn);
    const running = home.turns.of(this.room.threadId);
    const rest = running?.id === id ? running.draft.text : partialText;
    const texts = said.filter(({ kind }) => kind === 'text');
    const last = texts.at(-1);
    const open = turn.state === 'done' ? said.find(isOpen) : undefined;
    const memoryId = turn.memoryId ?? said.find((one) => one.memoryId)?.memoryId;
    return {
      id: idOfReply(id),
      seqNo: last?.place ?? after + 0.5,
      at: last?.at ?? turn.askedAt ?? home.clock.now(),
      authorKind: 'bot',
      authorName: bot?.handle ?? `@${nameOfBot(home, botId)}`,
      authorId: bot?.id ?? botId,
      text: [...texts.map(wordsOf), rest].filter(Boolean).join('\n\n'),
      turnId: id,
      turnState: open ? 'awaiting_owner' : states[turn.state],
      ...(askedBy && { turnBy: this.nameOf(askedBy) }),
      ...(stoppedBy && { stoppedBy: this.nameOf(stoppedBy) }),
      ...(turn.state === 'waiting' && { nextName: this.nextName() }),
      ...(bot && { payerLabel: sayPayer(home, bot) }),
      ...(open && { decision: this.decision(open, bot) }),
      ...(memoryId && { savedToMemory: true, memoryId }),
    };
  }

  private nextName(): string | undefined {
    const [next] = listWaiting(this.home, this.room);
    return next && this.botOf(next)?.handle;
  }

  /** The admins decide for the room; what belongs to somebody, that person alone. */
  private decision({ card, ownerAsked }: Placed, bot: RoomBot | undefined) {
    const asked = ownerAsked?.card ?? card;
    const ownerId = ownerAsked && bot ? bot.ownerId : this.room.ownerId;
    return {
      approvalId: ownerAsked?.wishId ?? card?.requestId,
      ...(ownerAsked && { kind: 'tool' }),
      ownerName: this.nameOf(ownerId),
      ...(asked && { operationHash: hashOfCard(asked) }),
    };
  }
}
