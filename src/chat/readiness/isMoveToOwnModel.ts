import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { SharedBotRecord } from '../../sharing/sharedBots';

interface ModelChange {
  shared: SharedBotRecord;
  from: string;
  to: string;
  /** The user has asked to use their own model. */
  wantsOwnModel: boolean;
  instances: ProviderInstance[];
}

/** Returns true if the user changes a shared bot from the owner's model to a model of their own. */
export function isMoveToOwnModel({
  shared,
  from,
  to,
  wantsOwnModel,
  instances,
}: ModelChange): boolean {
  const isOwn = to !== shared.sponsorInstanceId && instances.some((one) => one.instanceId === to);
  return from !== to && isOwn && (wantsOwnModel || shared.ownInstanceId === from);
}
