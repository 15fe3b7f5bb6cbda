import { ApiError, notFound } from '../base/http/apiError';
import { newId } from '../base/ids';
import { type Workspace, workspaceOf } from '../context';
import { listServers } from '../integrations/connectors/mcpServers';
import { createInvite, requireInvite } from '../sharing/botInvites';
import { changeGrant, type Grant, getGrantState, listCurrentGrants } from '../sharing/grants';
import { hostModel } from '../sharing/hostModel';
import { getLentModel } from '../sharing/lentModel';
import { redeem } from '../sharing/redeem';
import { getTermsWithoutMemory, type Terms } from '../sharing/terms';
import { stopEndedLoans } from '../sharing/watchLoans';
import { type Bot, changeBot, findBot, requireBot } from '../workspaces/bots/bots';
import { isLentModel, lentInstanceId } from '../workspaces/bots/lentModelId';
import { publishRoomEvent, requireRoom } from '../workspaces/rooms';
import { numberRepeated } from './memberNames';
import type { RoomContext } from './roomMembers';

export type Payer = 'room' | 'bot_owner';

export interface RoomBot {
  /** The id of the original bot in its owner's workspace. Clients know the bot by this id. */
  id: string;
  /** The copy of the bot that speaks in the room. */
  bot: Bot;
  /** The name for mentioning the bot in a message, with its "@". */
  handle: string;
  ownerId: string;
  payer: Payer;
  /** The names of the owner's connected services that the bot may ask to use. */
  tools: string[];
  grant: Grant;
}

const toHandleWord = (name: string): string =>
  name.toLowerCase().replace(/[^\p{L}\p{N}._-]/gu, '') || 'bot';

/**
 * Returns the bots of a room in the order in which they were added. Each gets a different name
 * for mentions.
 */
export function listRoomBots(workspace: Workspace): RoomBot[] {
  const usedHandles = new Set<string>();
  const handleFor = (name: string) => numberRepeated(`@${toHandleWord(name)}`, usedHandles);
  return listCurrentGrants(workspace)
    .reverse()
    .flatMap((grant) => {
      const invite = requireInvite(workspace, grant.inviteId);
      if (getGrantState(grant, invite, workspace.clock.now()) === 'ended') return [];
      const { ownerId, botId: id, terms } = invite;
      const bot = requireBot(workspace, grant.botId);
      const { name, modelSelection } = bot.settings;
      const payer: Payer = isLentModel(modelSelection) ? 'bot_owner' : 'room';
      const tools = terms.computer?.apps ?? [];
      return { id, bot, handle: handleFor(name), ownerId, payer, tools, grant };
    });
}

const listBotServices = (owner: Workspace, { settings }: Bot): string[] =>
  listServers(owner)
    .filter(({ name, enabled }) => enabled && (settings.mcpServers?.includes(name) ?? true))
    .map(({ name }) => name);

const noComputer = { files: null, browser: null, hasLocalAi: false, asksFirst: true };

/**
 * An owner lends a room the bot's connected services, with approval for each use, and none of the
 * bot's memory.
 */
export function getRoomTerms(owner: Workspace, bot: Bot): Terms {
  const apps = listBotServices(owner, bot);
  return {
    ...getTermsWithoutMemory(bot, ''),
    tier: 'team_office',
    cap: { unit: 'usd', amount: null, period: 'total', stopPct: null },
    computer: apps.length > 0 ? { ...noComputer, apps } : null,
    days: null,
    seats: 1,
    within: 'room',
    tellsHost: true,
  };
}

/**
 * Adds a bot of the current person to the room. For a bot that is there already, only the payer
 * changes.
 */
export function addBotToRoom({ workspace, room }: RoomContext, botId: string, payer: Payer): void {
  const owner = workspaceOf(workspace, workspace.person);
  const source = requireBot(owner, botId);
  workspace.db.transaction(() => {
    const existing = listRoomBots(workspace).find(({ id }) => id === botId);
    const grant =
      existing?.grant ?? lendBotToRoom(workspace, owner, botId, getRoomTerms(owner, source));
    setPayer(workspace, grant, payer);
    publishRoomEvent(workspace, room.id, 'participant', { participantId: botId });
  });
}

/** After a room has ended, only its owner has access, and only the owner's bots work there. */
export function lendBotToRoom(
  workspace: Workspace,
  owner: Workspace,
  botId: string,
  terms: Terms,
): Grant {
  const room = requireRoom(workspace, workspace.accountId);
  const endsAt = room.ownerId === owner.accountId ? null : room.endsAt;
  if (endsAt !== null && endsAt <= workspace.clock.now()) {
    throw new ApiError(409, 'room_ended', 'This room has ended. Only your own bots can work here.');
  }
  const { token } = createInvite(owner, botId, terms);
  const { grant } = redeem(workspace, { code: token, claimId: newId() });
  changeGrant(workspace, grant.id, { endsAt });
  return { ...grant, endsAt };
}

export function setPayer(workspace: Workspace, { id, inviteId, botId }: Grant, payer: Payer): void {
  const { model } = getLentModel(requireInvite(workspace, inviteId).terms);
  const lent = { instanceId: lentInstanceId(id), model };
  changeBot(workspace, botId, { modelSelection: payer === 'room' ? hostModel : lent });
}

/** The messages of the bot stay, and its running turn is stopped. */
export function removeBotFromRoom({ workspace, room }: RoomContext, id: string): void {
  const roomBot = listRoomBots(workspace).find((one) => one.id === id);
  if (!roomBot) throw notFound('participant');
  workspace.db.transaction(() => {
    changeGrant(workspace, roomBot.grant.id, { status: 'revoked', setBy: 'guest' });
    workspace.db.run(
      "UPDATE queue SET state = 'removed' WHERE botId = ? AND state = 'waiting'",
      roomBot.bot.id,
    );
    publishRoomEvent(workspace, room.id, 'revoked', { participantId: id });
    workspace.db.afterCommit(() => stopEndedLoans(workspace));
  });
}

/** Also works for bots that were removed from the room. */
export const getBotName = (workspace: Workspace, botId: string): string =>
  findBot(workspace, botId)?.settings.name ?? 'Bot';
