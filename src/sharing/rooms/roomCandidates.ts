import type { DirectoryEntry, Room, RoomPayer } from '../../engine/records/roomTypes';
import type { Bot } from '../../engine/records/types';
import { canShare } from '../shareBot';
import { roomBudgetState } from './roomRules';

const ROOM_INVITE_EMAIL_RE = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/;
const MAX_CANDIDATES = 12;

const createEntry = (
  fields: Pick<DirectoryEntry, 'kind' | 'id' | 'name'> & Partial<DirectoryEntry>,
) => ({
  handle: null,
  ownerName: null,
  ownerIsMe: false,
  sub: null,
  ...fields,
});

/** A human assistant, whom every room can add if the engine offers the concierge service. */
const concierge: DirectoryEntry = createEntry({
  kind: 'concierge',
  id: 'vantrel-concierge',
  name: 'Vantrel Concierge',
  handle: '@vantrel',
});
const conciergeKeywords = 'vantrel concierge консьерж';

export const matchesConcierge = (query: string): boolean =>
  conciergeKeywords.includes(query.trim().toLowerCase());

export const getHandle = ({ handle, name }: DirectoryEntry): string => handle ?? `@${name}`;

export const isInRoom = ({ people, bots }: Room, id: string): boolean =>
  [...people, ...bots].some((member) => member.id === id);

/**
 * Returns who can be added to the room: matching people and bots, and an e-mail address that can
 * be invited. Members can only add their own bots, admins everybody.
 */
export function findCandidates(
  query: string,
  found: DirectoryEntry[],
  ownBots: Pick<Bot, 'id' | 'name' | 'shared'>[],
  { concierge: conciergeState, isAdmin }: Room,
): DirectoryEntry[] {
  const search = query.trim().toLowerCase();
  const own = ownBots.filter(canShare).map(({ id, name }) =>
    createEntry({
      kind: 'bot',
      id,
      name,
      handle: `@${name.toLowerCase().replace(/\s+/g, '')}`,
      ownerIsMe: true,
    }),
  );
  const unique = new Map<string, DirectoryEntry>();
  const matchesSearch = matchesConcierge(search) || search.startsWith('@vant');
  if (conciergeState && matchesSearch) unique.set(concierge.id, concierge);
  for (const one of [...found, ...own]) {
    const matches = `${one.name} ${one.handle ?? ''}`.toLowerCase().includes(search);
    if (matches && one.id !== concierge.id && !unique.has(one.id)) unique.set(one.id, one);
  }
  const candidates = [...unique.values()]
    .filter(({ ownerIsMe }) => isAdmin || ownerIsMe)
    .slice(0, MAX_CANDIDATES);
  const email = query.trim();
  if (!isAdmin || !ROOM_INVITE_EMAIL_RE.test(email)) return candidates;
  return [createEntry({ kind: 'person', id: `email:${email}`, name: email, email }), ...candidates];
}

/** Returns who can pay for a new bot, the default first. */
export function findPayers({ kind, isAdmin, budget }: Room, bot: DirectoryEntry): RoomPayer[] {
  // Clients cannot use the budget of the room.
  if (kind === 'client_room' && !isAdmin) return ['bot_owner'];
  // The budget of the room is used up.
  const isSpent = roomBudgetState(budget) === 'exhausted';
  return isSpent && bot.ownerIsMe ? ['bot_owner', 'room'] : ['room', 'bot_owner'];
}

/**
 * If the budget of the room is used up, users can pay for their own bots that are already in the
 * room.
 */
export const canTakeOverPayment = (
  { bots, budget }: Room,
  { id, ownerIsMe }: DirectoryEntry,
): boolean =>
  ownerIsMe &&
  roomBudgetState(budget) === 'exhausted' &&
  bots.some((bot) => bot.id === id && bot.payer === 'room');

/** Returns the members after somebody was added. The engine sends the complete record later. */
export function addNewMember(
  { people, bots }: Room,
  { kind, id, name, ownerName, ...rest }: DirectoryEntry,
  payer: RoomPayer,
): Partial<Room> {
  if (kind !== 'bot') {
    const role = kind === 'concierge' ? 'concierge' : 'member';
    return {
      people: [...people, { id, name, role, online: false, viewing: false, isMe: false }],
    };
  }
  const me = rest.ownerIsMe ? people.find(({ isMe }) => isMe)?.name : undefined;
  const bot = {
    id,
    name,
    handle: rest.handle ?? `@${name}`,
    ownerName: ownerName ?? me ?? null,
    payer,
    status: 'idle',
    spentUsd: null,
    tools: [],
  };
  return { bots: [...bots.filter((known) => known.id !== id), bot] };
}
