import { type Workspace, workspaceOf } from '../context';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import type { ModelSelection } from '../wire';
import { findBot, findMainBot, listBots } from '../workspaces/bots/bots';
import { isLentModel } from '../workspaces/bots/lentModelId';
import { findRoom } from '../workspaces/rooms';
import { findLoan } from './loan';

/**
 * A placeholder for the model of the host. The host is the person who opened a workspace without
 * a user of its own, such as a room.
 */
export const hostModel: ModelSelection = { instanceId: 'host', model: 'host' };

export const isHostModel = ({ instanceId }: Pick<ModelSelection, 'instanceId'>): boolean =>
  instanceId === hostModel.instanceId;

/** The account that owns the built-in bots. Nobody signs in to it. */
export const SHOWCASE_ACCOUNT = 'showcase';

const practice: ModelSelection = { instanceId: 'practice', model: 'practice-1' };

/**
 * The host of a room is its owner. The host of the built-in bots is the owner of this engine, who
 * pays for their demos only after opting in. Nobody pays for other bots, whoever has selected this
 * model for them. A bot that the host has brought into the room keeps its model. For all others, the
 * host's main bot determines the model. Models that others have lent to the host are not used for
 * guests.
 */
export function getHost(workspace: Workspace, botId: string) {
  const room = findRoom(workspace, workspace.accountId);
  const w = workspaceOf(workspace, room?.ownerId ?? LOOPBACK_ACCOUNT);
  const isOwn = ({ modelSelection }: { modelSelection: ModelSelection }) =>
    !isLentModel(modelSelection);
  const loan = findLoan(workspace, botId);
  const broughtBot = loan && findBot(w, loan.invite.botId);
  const bot = [broughtBot, findMainBot(w), ...listBots(w)].find(
    (one) => one && isOwn(one.settings),
  );
  const isBuiltInBot = workspace.accountId === SHOWCASE_ACCOUNT;
  const isPaidByHost = room !== undefined || (isBuiltInBot && workspace.settings.paysForDemos);
  const choice = (isPaidByHost && bot?.settings.modelSelection) || practice;
  return { w, botId: bot?.id ?? '', choice };
}
