import type {
  DirectoryEntry,
  Room,
  RoomBot,
  RoomBudget,
  RoomPayer,
  RoomPerson,
} from '../../engine/records/roomTypes';
import { formatTime } from '../../i18n/formatTime';
import { type TextValues, translate } from '../../i18n/translate';

const DAY_MS = 86_400_000;
/** A client room is closed after this number of days. */
export const CLIENT_ROOM_DAYS = 14;

export type BudgetState = 'paused' | 'exhausted' | 'low' | 'ok';

export function roomBudgetState({ capUsd, usedUsd, paused, exhausted }: RoomBudget): BudgetState {
  if (paused) return 'paused';
  if (exhausted || (capUsd !== null && usedUsd >= capUsd)) return 'exhausted';
  return capUsd !== null && usedUsd / capUsd >= 0.8 ? 'low' : 'ok';
}

export function formatRoomUsd(usd: number | null): string {
  if (usd === null || !Number.isFinite(usd)) return '—';
  return `$${usd.toFixed(2).replace(/\.00$/, '')}`;
}

export const roomBudgetText = ({ capUsd, usedUsd }: RoomBudget): string =>
  translate(capUsd === null ? 'r20a.budget_nocap' : 'r20a.budget', {
    used: formatRoomUsd(usedUsd),
    cap: formatRoomUsd(capUsd),
  });

/**
 * Returns the note next to an amount that includes answers with an unknown price. If the room has
 * a limit, they are charged at the highest price, so the amount is a maximum.
 */
export function unknownPriceText(usedUsd: number | null, { capUsd }: RoomBudget): string {
  if (capUsd === null) return translate('цена неизвестна');
  return translate('не больше {value0}', { value0: formatRoomUsd(usedUsd) });
}

/**
 * Formats how much a bot has spent in the room. Returns an empty string if there is nothing to
 * show.
 */
export function botSpentText({ spentUsd, hasUnpriced }: RoomBot, budget: RoomBudget): string {
  const sum = spentUsd === null ? '' : formatRoomUsd(spentUsd);
  if (!hasUnpriced) return sum;
  const note = unknownPriceText(spentUsd, budget);
  return budget.capUsd === null && spentUsd ? `${sum} · ${note}` : note;
}

const roomDaysLeft = (expiresAt: number | null, now: number): number | null =>
  expiresAt === null ? null : Math.max(0, Math.ceil((expiresAt - now) / DAY_MS));

export const countPeople = ({ people }: Room): number =>
  people.filter(({ role }) => role !== 'concierge').length;

/** Returns the translation key and values of the line that says who can read the room. */
export function roomAudienceLine(room: Room, now: number): [key: string, values?: TextValues] {
  if (room.kind === 'private') return ['r20a.aud_private'];
  if (room.kind === 'client_room') {
    const days = roomDaysLeft(room.expiresAt, now) ?? CLIENT_ROOM_DAYS;
    return ['r20a.aud_client', { days }];
  }
  const { title, bots } = room;
  return ['r20a.aud_shared', { title, people: countPeople(room), bots: bots.length }];
}

const getFirstName = (name: string): string => name.split(' ')[0] ?? name;

/** Returns the first names of the others who have the room open. */
export const whoIsViewing = (people: RoomPerson[]): string[] =>
  people.filter(({ viewing, isMe }) => viewing && !isMe).map(({ name }) => getFirstName(name));

export function roomHereText(names: string[]): string {
  const [a, b] = names;
  if (a === undefined) return '';
  if (b === undefined) return translate('r20a.here_one', { a });
  if (names.length === 2) return translate('r20a.here_two', { a, b });
  return translate('r20a.here_many', { a, b, n: names.length - 2 });
}

export const findMe = (people: RoomPerson[]): RoomPerson | undefined =>
  people.find(({ isMe }) => isMe);

/** Returns the person who pays for the room. */
export const findHost = ({ people }: Room): RoomPerson | undefined =>
  people.find(({ role }) => role === 'owner');

/**
 * Admins can remove everybody except the owner and themselves. Members can remove their own bots.
 */
export function canRemoveMember({ people, bots, isAdmin }: Room, id: string): boolean {
  const person = people.find((one) => one.id === id);
  if (person) return isAdmin && !person.isMe && person.role !== 'owner';
  const bot = bots.find((one) => one.id === id);
  return bot !== undefined && (isAdmin || bot.ownerName === findMe(people)?.name);
}

export function canStopRoomTurn({ activeTurn, isAdmin }: Room): boolean {
  if (!activeTurn || !['queued', 'working', 'awaiting_owner'].includes(activeTurn.state)) {
    return false;
  }
  return activeTurn.byMe || isAdmin;
}

export const needsOwnerConsent = (bot: DirectoryEntry, payer: RoomPayer): boolean =>
  payer === 'bot_owner' && !bot.ownerIsMe;

/** The owner has to agree before a member spends the budget of the room. */
export const needsHostConsent = ({ isAdmin }: Room, payer: RoomPayer): boolean =>
  payer === 'room' && !isAdmin;

export function roomBotPayerText({ payer, ownerName }: RoomBot, myName?: string): string {
  if (payer === 'room') return translate('r20a.paid_by_room');
  if (ownerName && ownerName === myName) return translate('r20a.paid_by_you');
  return translate('r20a.paid_by_owner', { name: ownerName ?? '—' });
}

/** Formats who owns the bot, if it is not the user, and who pays for it. */
export function roomBotNote(bot: RoomBot, myName?: string): string {
  const { payer, ownerName } = bot;
  const isOfOther = payer === 'room' && ownerName !== null && ownerName !== myName;
  const whose = isOfOther && translate('Владелец: {value0}', { value0: ownerName });
  return [whose, roomBotPayerText(bot, myName)].filter(Boolean).join(' · ');
}

/**
 * Returns whether a "revoked" event removes the current user from the room. An event without an
 * id always means the current user.
 */
export function isMyParticipant(payload: Record<string, unknown>, myId?: string): boolean {
  if (payload.isMe === true || payload.self === true) return true;
  const { participantId, personId, accountId, userId, participant_id } = payload;
  const id = participantId ?? personId ?? accountId ?? userId ?? participant_id ?? '';
  return id === '' || String(id) === myId;
}

export function initials(name: string): string {
  const [first = '?', second = ''] = name.replace(/^@/, '').trim().split(/\s+/);
  return `${[...first][0] ?? '?'}${[...second][0] ?? ''}`.toUpperCase();
}

export const roomTimeLabel = (at: number): string =>
  formatTime(at, { hour: '2-digit', minute: '2-digit' });

/** Returns the messages from `startId` on, or all messages if there is none with this id. */
export function sliceFromMessage<T extends { id: string }>(
  messages: readonly T[],
  startId: string | null,
): readonly T[] {
  const start = messages.findIndex(({ id }) => id === startId);
  return start === -1 ? messages : messages.slice(start);
}
