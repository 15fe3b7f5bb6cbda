import { asRecord, asSentText, nonEmptyText } from '../../engine/records/coerce';
import { normalizeRoomMessage } from '../../engine/records/room';
import type { Room, RoomMessage, RoomTurnState } from '../../engine/records/roomTypes';

const placeholderId = (turnId: string): string => `turn-${turnId}`;

/** Stands for the answer of a bot that has yet to say something. */
export const makePlaceholder = (
  turnId: string,
  after: number,
  known: Partial<RoomMessage>,
): RoomMessage | null =>
  normalizeRoomMessage({
    ...known,
    id: placeholderId(turnId),
    seqNo: after + 0.5,
    authorKind: 'bot',
    turnId,
  });

const isPlaceholder = ({ id, turnId }: RoomMessage): boolean =>
  turnId !== null && id === placeholderId(turnId);

const inOrder = (messages: RoomMessage[]): RoomMessage[] =>
  messages.sort((one, other) => one.seqNo - other.seqNo);

function withoutAnswered(messages: RoomMessage[]): RoomMessage[] {
  const answered = new Set(
    messages
      .filter((message) => message.authorKind === 'bot' && !isPlaceholder(message))
      .map(({ turnId }) => turnId),
  );
  return messages.filter((message) => !isPlaceholder(message) || !answered.has(message.turnId));
}

/** Adds messages, each in the place of the one with its id where there is one. */
export function putMessages(messages: RoomMessage[], more: RoomMessage[]): RoomMessage[] {
  const ids = new Set(more.map(({ id }) => id));
  return inOrder(withoutAnswered([...messages.filter(({ id }) => !ids.has(id)), ...more]));
}

/**
 * The messages after a refresh. What has arrived or changed since its request left is newer than
 * the answer; what is the same keeps its object, and so is not drawn again.
 */
export function mergeRefresh(
  fresh: RoomMessage[],
  known: RoomMessage[],
  atRequest: RoomMessage[],
): RoomMessage[] {
  const before = new Set(atRequest);
  const [oldest] = fresh;
  const byId = new Map(known.map((message) => [message.id, message]));
  const merged = fresh.map((message) => {
    const own = byId.get(message.id);
    byId.delete(message.id);
    if (!own) return message;
    const isCurrent = !before.has(own) || JSON.stringify(own) === JSON.stringify(message);
    return isCurrent ? own : message;
  });
  // The answer holds the newest ones. Those before them stay only where nothing is missing between.
  const isJoined = oldest !== undefined && atRequest.some(({ id }) => id === oldest.id);
  const arrived = [...byId.values()].filter(
    (message) => !before.has(message) || (isJoined && message.seqNo < oldest.seqNo),
  );
  return inOrder(withoutAnswered([...merged, ...arrived]));
}

/** The stream has words of its own for the states; any other only asks for a refresh. */
const streamedStates: Record<string, RoomTurnState> = {
  queued: 'queued',
  working: 'working',
  thinking: 'working',
  awaiting_owner: 'awaiting_owner',
  awaiting_c9: 'awaiting_owner',
  done: 'done',
  succeeded: 'done',
  failed: 'failed',
  stopped: 'stopped',
  cancelled: 'stopped',
};

export const hasEnded = (state: RoomTurnState | null): boolean =>
  state === 'done' || state === 'failed' || state === 'stopped';

/** The first message of others that the viewer has not read. */
export function findFirstNew({ messages, readTo, people }: Room): string | null {
  const me = people.find(({ isMe }) => isMe)?.id;
  const isNew = ({ seqNo, authorId }: RoomMessage) =>
    readTo !== null && seqNo > readTo && authorId !== me;
  return messages.find(isNew)?.id ?? null;
}

const isSaid = ({ text, files, turnState }: RoomMessage): boolean =>
  (text !== '' || files.length > 0) && turnState !== 'queued' && turnState !== 'working';

/** What has been said since, each message once: an answer when it is finished, and nothing that only
 * has been loaded. */
export function findNews(before: RoomMessage[], now: RoomMessage[]): RoomMessage[] {
  const [oldest] = before;
  if (!oldest) return [];
  const known = new Set(before.filter(isSaid).map(({ id }) => id));
  return now.filter(
    (message) => isSaid(message) && !known.has(message.id) && message.seqNo > oldest.seqNo,
  );
}

function applyTurn(room: Room, payload: Record<string, unknown>): Partial<Room> | null {
  const turnId = asSentText(payload.turnId) || asSentText(payload.turn_id);
  const name = asSentText(payload.state) || asSentText(payload.status);
  const state = Object.hasOwn(streamedStates, name) ? streamedStates[name] : undefined;
  const { activeTurn } = room;
  const isActive = activeTurn?.turnId === turnId;
  // Who has started a turn, and may stop it, stands only in the room's own record.
  if (!turnId || !state || !(isActive || hasEnded(state))) return null;
  const text = nonEmptyText(payload.text);
  const goOn = isActive && state !== activeTurn.state && { activeTurn: { ...activeTurn, state } };
  return {
    messages: room.messages.map((message) =>
      message.turnId === turnId ? { ...message, turnState: state, ...(text && { text }) } : message,
    ),
    ...(hasEnded(state) ? { activeTurn: isActive ? null : activeTurn } : goOn),
  };
}

/** How many messages of others are new by an event. */
function countNews({ messages, people }: Room, now: RoomMessage[]): number {
  const me = people.find(({ isMe }) => isMe)?.id;
  const known = new Set(messages.filter(isSaid).map(({ id }) => id));
  const last = messages.findLast(isSaid)?.seqNo ?? 0;
  const isNew = (message: RoomMessage) =>
    isSaid(message) && !known.has(message.id) && message.seqNo > last && message.authorId !== me;
  return now.filter(isNew).length;
}

function readEvent(room: Room, name: string, payload: unknown): Partial<Room> | null {
  const record = asRecord(payload);
  if (name === 'room.turn') return applyTurn(room, record);
  if (name !== 'room.message') return null;
  const message = normalizeRoomMessage(record.message ?? record);
  if (!message) return null;
  const isFirstTurn = message.turnState && !hasEnded(message.turnState) && !room.activeTurn;
  return {
    messages: putMessages(room.messages, [message]),
    ...(isFirstTurn && { activeTurn: null }),
  };
}

/** What an event changes in its room; null when only the engine can tell. Where it names the active turn,
 * more has changed than the event says. */
export function applyRoomEvent(room: Room, name: string, payload: unknown): Partial<Room> | null {
  const change = readEvent(room, name, payload);
  const news = change?.messages ? countNews(room, change.messages) : 0;
  return news > 0 ? { ...change, unreadCount: room.unreadCount + news } : change;
}
