import { notFound } from '../base/http/refusal';
import { newId } from '../base/ids';
import { type Workspace, workspaceOf } from '../context';
import { type Bot, changeBot, findBot, lookUpBot } from '../homes/bots/bots';
import { isLentModel, lentInstanceOf } from '../homes/bots/lentModel';
import { tellRoom } from '../homes/rooms';
import { listServers } from '../reach/connectors/servers';
import { changeGrant, currentGrants, type Grant, stateOf } from '../sharing/grants';
import { hostModel } from '../sharing/hosts';
import { createInvite, readInviteOf } from '../sharing/invites';
import { lentModelOf } from '../sharing/lentModel';
import { endLentTurns } from '../sharing/lentTurns';
import { redeem } from '../sharing/redeem';
import type { Terms } from '../sharing/terms';
import { nameOfPerson, type Place } from './people';

/** The room pays unless the owner of the bot has agreed to. */
export type Payer = 'room' | 'bot_owner';

export interface RoomBot {
  /** The bot at its owner's. Pages know it by this id. */
  id: string;
  /** The bot that speaks in the room. */
  bot: Bot;
  /** By which it is called, with its "@". */
  handle: string;
  ownerId: string;
  payer: Payer;
  /** The connected services of its owner that it may ask for. */
  tools: string[];
  grant: Grant;
}

const wordFor = (name: string): string =>
  name.toLowerCase().replace(/[^\p{L}\p{N}._-]/gu, '') || 'bot';

/** The bots of a room in the order in which they came; each has a handle of its own. */
export function listRoomBots(home: Workspace): RoomBot[] {
  const taken = new Set<string>();
  const handleFor = (name: string): string => {
    const word = `@${wordFor(name)}`;
    let handle = word;
    for (let next = 2; taken.has(handle); next += 1) handle = `${word}${next}`;
    taken.add(handle);
    return handle;
  };
  return currentGrants(home)
    .reverse()
    .flatMap((grant) => {
      const invite = readInviteOf(home, grant.inviteId);
      if (stateOf(grant, invite, home.clock.now()) === 'ended') return [];
      const { ownerId, botId: id, terms } = invite;
      const bot = findBot(home, grant.botId);
      const { name, modelSelection } = bot.settings;
      const payer: Payer = isLentModel(modelSelection) ? 'bot_owner' : 'room';
      const tools = terms.computer?.apps ?? [];
      return { id, bot, handle: handleFor(name), ownerId, payer, tools, grant };
    });
}

/** The connected services that a bot may use at its owner's. */
const servicesOf = (owner: Workspace, { settings }: Bot): string[] =>
  listServers(owner)
    .filter(({ name, enabled }) => enabled && (settings.mcpServers?.includes(name) ?? true))
    .map(({ name }) => name);

const noComputer = { files: null, browser: null, hasLocalAi: false, asksFirst: true };

/** What its owner lends a room together with a bot: its services, each use of which the owner is asked
 * for, and none of its memory. */
export function termsForRoom(owner: Workspace, bot: Bot): Terms {
  const { settings } = bot;
  const { instanceId, model, variant } = settings.modelSelection;
  const apps = servicesOf(owner, bot);
  return {
    tier: 'team_office',
    name: settings.name,
    lent: { instanceId, model, models: [{ id: model, label: model }], variant, providerLabel: '' },
    cap: { unit: 'usd', amount: null, period: 'total', stopPct: null },
    history: 'fresh_only',
    hasLogs: false,
    hasKnowledge: false,
    hasFiles: false,
    computer: apps.length > 0 ? { ...noComputer, apps } : null,
    days: null,
    seats: 1,
    within: 'room',
    tellsHost: true,
  };
}

/** Brings a bot of the person who asks into the room. Asked again it changes who pays. */
export function bringBot({ home, room }: Place, botId: string, payer: Payer): void {
  const owner = workspaceOf(home, home.person);
  const source = findBot(owner, botId);
  home.db.transaction(() => {
    const known = listRoomBots(home).find(({ id }) => id === botId);
    const grant = known?.grant ?? lendTo(home, owner, botId, termsForRoom(owner, source));
    setPayer(home, grant, payer);
    tellRoom(home, room.id, 'participant', { participantId: botId });
  });
}

export function lendTo(home: Workspace, owner: Workspace, botId: string, terms: Terms): Grant {
  const { token } = createInvite(owner, botId, terms);
  return redeem(home, { words: token, claimId: newId() }).grant;
}

export function setPayer(home: Workspace, { id, inviteId, botId }: Grant, payer: Payer): void {
  const { model } = lentModelOf(readInviteOf(home, inviteId).terms);
  const lent = { instanceId: lentInstanceOf(id), model };
  changeBot(home, botId, { modelSelection: payer === 'room' ? hostModel : lent });
}

/** Its words stay, and its turn ends at once. */
export function sendBotAway({ home, room }: Place, id: string): void {
  const known = listRoomBots(home).find((one) => one.id === id);
  if (!known) throw notFound('participant');
  home.db.transaction(() => {
    changeGrant(home, known.grant.id, { status: 'revoked', setBy: 'guest' });
    home.db.run(
      "UPDATE queue SET state = 'removed' WHERE botId = ? AND state = 'waiting'",
      known.bot.id,
    );
    tellRoom(home, room.id, 'revoked', { participantId: id });
    home.db.afterCommit(() => endLentTurns(home));
  });
}

/** How whoever pays for a bot is called. */
export const sayPayer = (home: Workspace, { payer, ownerId }: RoomBot): string =>
  payer === 'room' ? 'room' : nameOfPerson(home, ownerId);

/** The name of a bot that speaks or has spoken in the room. */
export const nameOfBot = (home: Workspace, botId: string): string =>
  lookUpBot(home, botId)?.settings.name ?? 'Bot';
