import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { SharedBotRecord } from '../../sharing/sharedBots';

interface Move {
  shared: SharedBotRecord;
  from: string;
  to: string;
  /** The user has asked for a model of his own. */
  wantsOwnModel: boolean;
  instances: ProviderInstance[];
}

/** Whether a change of accounts takes a shared bot to one of the user's own, from now on. */
export function isMoveToOwnModel({ shared, from, to, wantsOwnModel, instances }: Move): boolean {
  const isOwn = to !== shared.sponsorInstanceId && instances.some((one) => one.instanceId === to);
  return from !== to && isOwn && (wantsOwnModel || shared.ownInstanceId === from);
}
