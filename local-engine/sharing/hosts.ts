import { type Workspace, workspaceOf } from '../context';
import { findMainBot, listBots } from '../homes/bots/bots';
import { isLentModel } from '../homes/bots/lentModel';
import { lookUpRoom } from '../homes/rooms';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import type { ModelSelection } from '../wire';

/** Stands for the model of the host: whoever has made a home to which nobody signs in. */
export const hostModel: ModelSelection = { instanceId: 'host', model: 'host' };

export const isHostModel = ({ instanceId }: Pick<ModelSelection, 'instanceId'>): boolean =>
  instanceId === hostModel.instanceId;

const practice: ModelSelection = { instanceId: 'practice', model: 'practice-1' };

/** The host of a room is its owner, that of everything else the owner of this engine, who pays for the
 * engine's own bots only once they have said so. Their main bot says which model answers; what others
 * have lent them is not for guests. */
export function findHost(home: Workspace) {
  const room = lookUpRoom(home, home.accountId);
  const w = workspaceOf(home, room?.ownerId ?? LOOPBACK_ACCOUNT);
  const isOwn = ({ modelSelection }: { modelSelection: ModelSelection }) =>
    !isLentModel(modelSelection);
  const bot = [findMainBot(w), ...listBots(w)].find((one) => one && isOwn(one.settings));
  const pays = room !== undefined || home.settings.paysForDemos;
  const choice = (pays && bot?.settings.modelSelection) || practice;
  return { w, botId: bot?.id ?? '', choice };
}
