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

/** Returns true if a model change moves a shared bot to the user's own account. */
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
