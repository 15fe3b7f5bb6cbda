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
/** A client's room ends by itself. */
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

/** What has to be said beside a sum where prices are unknown: with a limit it holds the most that it can be. */
export function unknownPriceText(usedUsd: number | null, { capUsd }: RoomBudget): string {
  if (capUsd === null) return translate('цена неизвестна');
  return translate('не больше {value0}', { value0: formatRoomUsd(usedUsd) });
}

/** What a bot has spent; empty where there is nothing to say about it. */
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

/** The key and the values of the line that tells who can read the room. */
export function roomAudienceLine(room: Room, now: number): [key: string, values?: TextValues] {
  if (room.kind === 'private') return ['r20a.aud_private'];
  if (room.kind === 'client_room') {
    const days = roomDaysLeft(room.expiresAt, now) ?? CLIENT_ROOM_DAYS;
    return ['r20a.aud_client', { days }];
  }
  const { title, bots } = room;
  return ['r20a.aud_shared', { title, people: countPeople(room), bots: bots.length }];
}

const firstWord = (name: string): string => name.split(' ')[0] ?? name;

/** The first names of everybody else who looks at the room now. */
export const whoIsViewing = (people: RoomPerson[]): string[] =>
  people.filter(({ viewing, isMe }) => viewing && !isMe).map(({ name }) => firstWord(name));

export function roomHereText(names: string[]): string {
  const [a, b] = names;
  if (a === undefined) return '';
  if (b === undefined) return translate('r20a.here_one', { a });
  if (names.length === 2) return translate('r20a.here_two', { a, b });
  return translate('r20a.here_many', { a, b, n: names.length - 2 });
}

export const meIn = (people: RoomPerson[]): RoomPerson | undefined =>
  people.find(({ isMe }) => isMe);

/** Who pays for whatever the room pays for. */
export const hostOf = ({ people }: Room): RoomPerson | undefined =>
  people.find(({ role }) => role === 'owner');

/** Admins put out everybody but the owner and themselves; members take away their own bots. */
export function canPutOut({ people, bots, isAdmin }: Room, id: string): boolean {
  const person = people.find((one) => one.id === id);
  if (person) return isAdmin && !person.isMe && person.role !== 'owner';
  const bot = bots.find((one) => one.id === id);
  return bot !== undefined && (isAdmin || bot.ownerName === meIn(people)?.name);
}

export function canStopRoomTurn({ activeTurn, isAdmin }: Room): boolean {
  if (!activeTurn || !['queued', 'working', 'awaiting_owner'].includes(activeTurn.state)) {
    return false;
  }
  return activeTurn.byMe || isAdmin;
}

export const needsOwnerConsent = (bot: DirectoryEntry, payer: RoomPayer): boolean =>
  payer === 'bot_owner' && !bot.ownerIsMe;

/** Members spend nothing of the room before its host has agreed. */
export const needsHostConsent = ({ isAdmin }: Room, payer: RoomPayer): boolean =>
  payer === 'room' && !isAdmin;

export function roomBotPayerText({ payer, ownerName }: RoomBot, myName?: string): string {
  if (payer === 'room') return translate('r20a.paid_by_room');
  if (ownerName && ownerName === myName) return translate('r20a.paid_by_you');
  return translate('r20a.paid_by_owner', { name: ownerName ?? '—' });
}

/** Whose the bot is, unless it is the viewer's own, and who pays for it. */
export function roomBotNote(bot: RoomBot, myName?: string): string {
  const { payer, ownerName } = bot;
  const isOfOther = payer === 'room' && ownerName !== null && ownerName !== myName;
  const whose = isOfOther && translate('Владелец: {value0}', { value0: ownerName });
  return [whose, roomBotPayerText(bot, myName)].filter(Boolean).join(' · ');
}

/** Whether a revocation puts the viewer out; one that names nobody does. */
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

/** The messages from one on; all of them without it. */
export function sliceFromMessage<T extends { id: string }>(
  messages: readonly T[],
  startId: string | null,
): readonly T[] {
  const start = messages.findIndex(({ id }) => id === startId);
  return start === -1 ? messages : messages.slice(start);
}
