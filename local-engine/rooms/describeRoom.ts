import { phrase } from '../base/words/language';
import { hasUncounted, isUsedUp, usedBy, usedByBots } from './budget';
import { listInvites } from './invites';
import { latestMessages } from './latestMessages';
import { isAdmin, listMembers, nameOfPerson, type Place } from './people';
import { countMissed, countUnread, placeReadTo } from './reading';
import { listRoomBots } from './roomBots';
import { listLearnings } from './roomMemory';
import { findActiveTurn, lookUpTurn, type TurnRow } from './turnRows';

/** An active turn that neither runs nor stands in the queue waits for somebody's yes. */
const states: Partial<Record<TurnRow['state'], string>> = { waiting: 'queued', running: 'working' };

type Used = ReturnType<typeof usedByBots>;

function describeBots({ home, room }: Place, used: Used) {
  const turn = home.turns.of(room.threadId);
  return listRoomBots(home).map(({ id, bot, handle, ownerId, payer, tools }) => ({
    id,
    handle,
    name: bot.settings.name,
    ownerName: nameOfPerson(home, ownerId),
    payer,
    payerConsented: payer === 'bot_owner',
    status: turn?.botId === bot.id ? 'working' : 'idle',
    spentUsd: used.has(bot.id) ? used.get(bot.id)?.usd : 0,
    hasUnpriced: used.get(bot.id)?.isUnpriced ?? false,
    bringMyBot: payer === 'bot_owner' && ownerId === home.person,
    tools,
  }));
}

function describePeople({ home, room }: Place) {
  const here = home.events.listenersTo(room.id);
  return listMembers(home, room).map(({ id, name, role }) => ({
    id,
    name,
    role,
    online: here.has(id) || home.events.listenersTo(id).has(id),
    viewing: here.has(id),
    isMe: id === home.person,
  }));
}

/** The last turn that goes on only with somebody's yes. */
function findAsking(place: Place) {
  const told: { id: string; turnId?: string; turnState?: string }[] = latestMessages(place);
  const asking = told.findLast(({ turnState }) => turnState === 'awaiting_owner');
  return asking?.turnId ? lookUpTurn(place.home, place.room, asking.turnId) : undefined;
}

function describeActiveTurn(place: Place) {
  const { home, room } = place;
  const turn = findActiveTurn(home, room) ?? findAsking(place);
  if (!turn) return null;
  const bot = listRoomBots(home).find((one) => one.bot.id === turn.botId);
  return {
    turnId: turn.id,
    state: states[turn.state] ?? 'awaiting_owner',
    ...(turn.askedBy && { byName: nameOfPerson(home, turn.askedBy) }),
    byMe: turn.askedBy === home.person,
    ...(bot && { botHandle: bot.handle }),
  };
}

/** A room as a member reads it in the list. */
export function describeRoom(place: Place) {
  const { home, room } = place;
  const { title, kind, tier, routing, capUsd, isPaused } = room.settings;
  const used = usedByBots(home, room);
  return {
    id: room.id,
    workspaceId: home.person,
    title,
    kind,
    trustTier: tier,
    runtime: 'byo_vps',
    routingMode: routing,
    expiresAt: room.endsAt,
    people: describePeople(place),
    bots: describeBots(place, used),
    budget: {
      capUsd,
      usedUsd: usedBy(home, room),
      hasUncounted: hasUncounted(home, room),
      hasUnpriced: [...used.values()].some(({ isUnpriced }) => isUnpriced),
      paused: isPaused,
      exhausted: isUsedUp(home, room),
    },
    unreadCount: countUnread(place),
    missedCount: countMissed(place),
    activeTurn: describeActiveTurn(place),
    isAdmin: isAdmin(home, room),
    rights: [
      'r20a.right_read',
      'r20a.right_reply',
      phrase(home, 'buy or send things only after a yes'),
    ],
    // Nobody can be called in from outside.
    concierge: null,
  };
}

/** The same with all that stands in it. Links let others in, so only admins see them. */
export function describeWholeRoom(place: Place, origin: string) {
  const { home, room } = place;
  return {
    ...describeRoom(place),
    readTo: placeReadTo(place),
    messages: latestMessages(place),
    invites: isAdmin(home, room) ? listInvites(home, room, origin) : [],
    learnings: listLearnings(home),
  };
}
