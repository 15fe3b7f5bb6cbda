import type { DirectoryEntry, Room, RoomPayer } from '../../engine/records/roomTypes';
import type { Bot } from '../../engine/records/types';
import { canShare } from '../shareBot';
import { roomBudgetState } from './roomRules';

const ROOM_INVITE_EMAIL_RE = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/;
const MOST_CANDIDATES = 12;

const entry = (known: Pick<DirectoryEntry, 'kind' | 'id' | 'name'> & Partial<DirectoryEntry>) => ({
  handle: null,
  ownerName: null,
  ownerIsMe: false,
  sub: null,
  ...known,
});

/** A real person of the concierge service, whom every room can call in where there is one. */
const concierge: DirectoryEntry = entry({
  kind: 'concierge',
  id: 'vantrel-concierge',
  name: 'Vantrel Concierge',
  handle: '@vantrel',
});
const conciergeWords = 'vantrel concierge консьерж';

export const callsConcierge = (query: string): boolean =>
  conciergeWords.includes(query.trim().toLowerCase());

export const handleOf = ({ handle, name }: DirectoryEntry): string => handle ?? `@${name}`;

export const isInRoom = ({ people, bots }: Room, id: string): boolean =>
  [...people, ...bots].some((member) => member.id === id);

/**
 * Who can be added: whoever fits the query, and an address that somebody is invited by. Members
 * bring their own bots; the rest is up to the room's admins.
 */
export function findCandidates(
  query: string,
  found: DirectoryEntry[],
  ownBots: Pick<Bot, 'id' | 'name' | 'shared'>[],
  { concierge: conciergeState, isAdmin }: Room,
): DirectoryEntry[] {
  const wanted = query.trim().toLowerCase();
  const own = ownBots.filter(canShare).map(({ id, name }) =>
    entry({
      kind: 'bot',
      id,
      name,
      handle: `@${name.toLowerCase().replace(/\s+/g, '')}`,
      ownerIsMe: true,
    }),
  );
  const unique = new Map<string, DirectoryEntry>();
  const isWanted = callsConcierge(wanted) || wanted.startsWith('@vant');
  if (conciergeState && isWanted) unique.set(concierge.id, concierge);
  for (const one of [...found, ...own]) {
    const fits = `${one.name} ${one.handle ?? ''}`.toLowerCase().includes(wanted);
    if (fits && one.id !== concierge.id && !unique.has(one.id)) unique.set(one.id, one);
  }
  const candidates = [...unique.values()]
    .filter(({ ownerIsMe }) => isAdmin || ownerIsMe)
    .slice(0, MOST_CANDIDATES);
  const email = query.trim();
  if (!isAdmin || !ROOM_INVITE_EMAIL_RE.test(email)) return candidates;
  return [entry({ kind: 'person', id: `email:${email}`, name: email, email }), ...candidates];
}

/** Who can pay for a new bot, the usual one first. */
export function findPayers({ kind, isAdmin, budget }: Room, bot: DirectoryEntry): RoomPayer[] {
  // A client spends nothing of the room.
  if (kind === 'client_room' && !isAdmin) return ['bot_owner'];
  // Out of an empty budget nobody can pay.
  const isSpent = roomBudgetState(budget) === 'exhausted';
  return isSpent && bot.ownerIsMe ? ['bot_owner', 'room'] : ['room', 'bot_owner'];
}

/** When the budget of the room is used up, the viewer can pay for a bot of theirs that is there. */
export const canTakeOver = ({ bots, budget }: Room, { id, ownerIsMe }: DirectoryEntry): boolean =>
  ownerIsMe &&
  roomBudgetState(budget) === 'exhausted' &&
  bots.some((bot) => bot.id === id && bot.payer === 'room');

/** The room with somebody who has just been added, until the engine tells more of them. */
export function withNewcomer(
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
