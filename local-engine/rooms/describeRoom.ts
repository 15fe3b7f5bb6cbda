/*
 * Builds the picture of a room that a client shows: its settings, people, bots, budget, unread
 * counts, active turn and what the reader may do. describeRoom gathers these from helpers that
 * each take the same RoomContext, and describeRoomWithMessages spreads that result and adds what
 * only an open room needs. Nothing is stored or changed in this code; each call reads the state
 * anew, from the point of view of workspace.person.
 */
import { translate } from '../base/texts/language';
import { hasFullRights } from '../people/access';
import type { Caller } from '../people/sessions';
import { readLatestMessages } from './latestMessages';
import { countMissed, countUnread, getReadPosition } from './readState';
import { listRoomBots } from './roomBots';
import {
  getOwnerSpendByBot,
  getRoomSpend,
  getSpendByBot,
  hasUnbilledUsage,
  isRoomBudgetUsedUp,
} from './roomBudget';
import { listRoomInvites } from './roomInvites';
import { getPersonName, isAdmin, listMembers, type RoomContext } from './roomMembers';
import { listProposedMemories } from './roomMemory';
import { findActiveTurn, findTurn, type TurnRow } from './turnRows';

/**
 * The names that the client uses for the states of an active turn. A turn in any other state
 * waits for approval.
 */
const activeTurnStates: Partial<Record<TurnRow['state'], string>> = {
  waiting: 'queued',
  running: 'working',
};

type SpendByBot = ReturnType<typeof getSpendByBot>;

/**
 * Spend, running turn and bot list are joined on bot.id, while the id handed out is that of the
 * bot's entry in the room. Keep the two apart, or the sums and the status fall back to zero and
 * idle.
 */
function describeBots({ workspace, room }: RoomContext, roomSpend: SpendByBot) {
  const turn = workspace.turns.get(room.threadId);
  // The keys must equal the values of payer, because the sum is picked with spend[payer]. If a bot
  // has cost the room 1 USD and its owner 0.40, a bot with payer bot_owner shows 0.40.
  const spend = { room: roomSpend, bot_owner: getOwnerSpendByBot(workspace, room) };
  return listRoomBots(workspace).map(({ id, bot, handle, ownerId, payer, tools }) => {
    // The client shows the sum beside the name of the payer.
    const spent = spend[payer].get(bot.id) ?? { usd: 0, isUnpriced: false };
    // payerConsented is derived from payer alone. bringMyBot also needs the reader to be the
    // owner, so it differs from one reader to the next.
    return {
      id,
      handle,
      name: bot.settings.name,
      ownerName: getPersonName(workspace, ownerId),
      payer,
      payerConsented: payer === 'bot_owner',
      status: turn?.botId === bot.id ? 'working' : 'idle',
      spentUsd: spent.usd,
      hasUnpriced: spent.isUnpriced,
      bringMyBot: payer === 'bot_owner' && ownerId === workspace.person,
      tools,
    };
  });
}

function describePeople({ workspace, room }: RoomContext) {
  // Listeners are registered under a room id or under a person's own id. Who listens to this room
  // counts as viewing and online; who listens only under their own id is online but not viewing.
  const viewers = workspace.events.listListeners(room.id);
  return listMembers(workspace, room).map(({ id, name, role }) => ({
    id,
    name,
    role,
    online: viewers.has(id) || workspace.events.listListeners(id).has(id),
    viewing: viewers.has(id),
    isMe: id === workspace.person,
  }));
}

/**
 * An approval can outlast the turn that asked for it, so it is found through the messages. It
 * searches just the latest ones: a request further back is not found.
 */
function findTurnAwaitingApproval(context: RoomContext) {
  const messages: { id: string; turnId?: string; turnState?: string }[] =
    readLatestMessages(context);
  // findLast takes the one nearest the end of the list if several wait.
  const awaiting = messages.findLast(({ turnState }) => turnState === 'awaiting_owner');
  return awaiting?.turnId ? findTurn(context.workspace, context.room, awaiting.turnId) : undefined;
}

function describeActiveTurn(context: RoomContext) {
  const { workspace, room } = context;
  // A turn that is still active wins over one that waits for approval, and the messages are read
  // only if there is none.
  const turn = findActiveTurn(workspace, room) ?? findTurnAwaitingApproval(context);
  if (!turn) return null;
  // The bot may no longer be listed in the room; botHandle is then left out and the turn is still
  // reported.
  const bot = listRoomBots(workspace).find((one) => one.bot.id === turn.botId);
  return {
    turnId: turn.id,
    state: activeTurnStates[turn.state] ?? 'awaiting_owner',
    ...(turn.askedBy && { byName: getPersonName(workspace, turn.askedBy) }),
    byMe: turn.askedBy === workspace.person,
    ...(bot && { botHandle: bot.handle }),
  };
}

export function describeRoom(context: RoomContext) {
  const { workspace, room } = context;
  const { title, kind, tier, routing, capUsd, isPaused } = room.settings;
  // Read once and used twice: for the sums beside the bots and for hasUnpriced of the budget,
  // which therefore ignores what bot owners pay.
  const spend = getSpendByBot(workspace, room);
  return {
    id: room.id,
    workspaceId: workspace.person,
    title,
    kind,
    trustTier: tier,
    runtime: 'byo_vps',
    routingMode: routing,
    expiresAt: room.endsAt,
    people: describePeople(context),
    bots: describeBots(context, spend),
    budget: {
      capUsd,
      usedUsd: getRoomSpend(workspace, room),
      hasUncounted: hasUnbilledUsage(workspace, room),
      hasUnpriced: [...spend.values()].some(({ isUnpriced }) => isUnpriced),
      paused: isPaused,
      exhausted: isRoomBudgetUsedUp(workspace, room),
    },
    unreadCount: countUnread(context),
    missedCount: countMissed(context),
    activeTurn: describeActiveTurn(context),
    isAdmin: isAdmin(workspace, room),
    rights: [
      'r20a.right_read',
      'r20a.right_reply',
      translate(workspace, 'buy or send things only with approval'),
    ],
    concierge: null,
  };
}

/**
 * Adds messages, invites and proposed memories. Invites let other people in, so only admins see
 * them, on a device that may invite people.
 */
export function describeRoomWithMessages(context: RoomContext, caller: Caller, origin: string) {
  const { workspace, room } = context;
  // Both conditions must hold. Otherwise invites is an empty list, which looks the same as a room
  // without invites.
  const mayInvite = isAdmin(workspace, room) && hasFullRights(caller);
  return {
    ...describeRoom(context),
    readTo: getReadPosition(context),
    messages: readLatestMessages(context),
    invites: mayInvite ? listRoomInvites(workspace, room, origin) : [],
    learnings: listProposedMemories(workspace),
  };
}
