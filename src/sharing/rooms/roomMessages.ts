import { asRecord, asSentText, nonEmptyText } from '../../engine/records/coerce';
import { normalizeRoomMessage } from '../../engine/records/room';
import type { Room, RoomMessage, RoomTurnState } from '../../engine/records/roomTypes';

const getPlaceholderId = (turnId: string): string => `turn-${turnId}`;

/** Creates the message that is shown until the bot's answer starts. */
export const makePlaceholder = (
  turnId: string,
  after: number,
  known: Partial<RoomMessage>,
): RoomMessage | null =>
  normalizeRoomMessage({
    ...known,
    id: getPlaceholderId(turnId),
    seqNo: after + 0.5,
    authorKind: 'bot',
    turnId,
  });

const isPlaceholder = ({ id, turnId }: RoomMessage): boolean =>
  turnId !== null && id === getPlaceholderId(turnId);

const sortBySeqNo = (messages: RoomMessage[]): RoomMessage[] =>
  messages.sort((one, other) => one.seqNo - other.seqNo);

function removeAnsweredPlaceholders(messages: RoomMessage[]): RoomMessage[] {
  const answered = new Set(
    messages
      .filter((message) => message.authorKind === 'bot' && !isPlaceholder(message))
      .map(({ turnId }) => turnId),
  );
  return messages.filter((message) => !isPlaceholder(message) || !answered.has(message.turnId));
}

/** Adds messages. A message replaces the one with the same id. */
export function mergeMessages(messages: RoomMessage[], more: RoomMessage[]): RoomMessage[] {
  const ids = new Set(more.map(({ id }) => id));
  return sortBySeqNo(
    removeAnsweredPlaceholders([...messages.filter(({ id }) => !ids.has(id)), ...more]),
  );
}

/**
 * Merges the response to a refresh into the loaded messages. Messages that have arrived or
 * changed since the request are newer than the response. Unchanged messages stay the same
 * objects, so that they do not render again.
 */
export function mergeRefreshedMessages(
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
  // The response contains the latest messages only. Older ones are kept if no message is missing
  // between them and the response.
  const isContinuous = oldest !== undefined && atRequest.some(({ id }) => id === oldest.id);
  const arrived = [...byId.values()].filter(
    (message) => !before.has(message) || (isContinuous && message.seqNo < oldest.seqNo),
  );
  return sortBySeqNo(removeAnsweredPlaceholders([...merged, ...arrived]));
}

/** The states that the event stream uses. An unknown state triggers a refresh. */
const streamStates: Record<string, RoomTurnState> = {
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

export const isTurnFinished = (state: RoomTurnState | null): boolean =>
  state === 'done' || state === 'failed' || state === 'stopped';

/** Returns the first message of another person or bot that the user has not read. */
export function findFirstUnread({ messages, readTo, people }: Room): string | null {
  const me = people.find(({ isMe }) => isMe)?.id;
  const isNew = ({ seqNo, authorId }: RoomMessage) =>
    readTo !== null && seqNo > readTo && authorId !== me;
  return messages.find(isNew)?.id ?? null;
}

const isComplete = ({ text, files, turnState }: RoomMessage): boolean =>
  (text !== '' || files.length > 0) && turnState !== 'queued' && turnState !== 'working';

/**
 * Returns the messages that are new since `before`. Streamed answers count when they are
 * complete. Older messages that were only loaded later do not count.
 */
export function findNewMessages(before: RoomMessage[], now: RoomMessage[]): RoomMessage[] {
  const [oldest] = before;
  if (!oldest) return [];
  const known = new Set(before.filter(isComplete).map(({ id }) => id));
  return now.filter(
    (message) => isComplete(message) && !known.has(message.id) && message.seqNo > oldest.seqNo,
  );
}

function applyTurnEvent(room: Room, payload: Record<string, unknown>): Partial<Room> | null {
  const turnId = asSentText(payload.turnId) || asSentText(payload.turn_id);
  const name = asSentText(payload.state) || asSentText(payload.status);
  const state = Object.hasOwn(streamStates, name) ? streamStates[name] : undefined;
  const { activeTurn } = room;
  const isActive = activeTurn?.turnId === turnId;
  // The event does not say who has started the turn and can stop it. If the turn is new, the room
  // has to be refreshed.
  if (!turnId || !state || !(isActive || isTurnFinished(state))) return null;
  const text = nonEmptyText(payload.text);
  const stateChange = isActive &&
    state !== activeTurn.state && { activeTurn: { ...activeTurn, state } };
  return {
    messages: room.messages.map((message) =>
      message.turnId === turnId ? { ...message, turnState: state, ...(text && { text }) } : message,
    ),
    ...(isTurnFinished(state) ? { activeTurn: isActive ? null : activeTurn } : stateChange),
  };
}

/** Counts the messages of others that an event has added. */
function countNewMessages({ messages, people }: Room, now: RoomMessage[]): number {
  const me = people.find(({ isMe }) => isMe)?.id;
  const known = new Set(messages.filter(isComplete).map(({ id }) => id));
  const last = messages.findLast(isComplete)?.seqNo ?? 0;
  const isNew = (message: RoomMessage) =>
    isComplete(message) &&
    !known.has(message.id) &&
    message.seqNo > last &&
    message.authorId !== me;
  return now.filter(isNew).length;
}

function applyEvent(room: Room, name: string, payload: unknown): Partial<Room> | null {
  const record = asRecord(payload);
  if (name === 'room.turn') return applyTurnEvent(room, record);
  if (name !== 'room.message') return null;
  const message = normalizeRoomMessage(record.message ?? record);
  if (!message) return null;
  const isFirstTurn = message.turnState && !isTurnFinished(message.turnState) && !room.activeTurn;
  return {
    messages: mergeMessages(room.messages, [message]),
    ...(isFirstTurn && { activeTurn: null }),
  };
}

/**
 * Returns the changed fields of the room, or null if the room has to be refreshed. The room also
 * has to be refreshed if the result contains `activeTurn`.
 */
export function applyRoomEvent(room: Room, name: string, payload: unknown): Partial<Room> | null {
  const change = applyEvent(room, name, payload);
  const newCount = change?.messages ? countNewMessages(room, change.messages) : 0;
  return newCount > 0 ? { ...change, unreadCount: room.unreadCount + newCount } : change;
}
