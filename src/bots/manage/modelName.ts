import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Bot } from '../../engine/records/types';

/** What the account calls the bot's model; null when none is chosen. */
export function modelName(
  { modelSelection }: Pick<Bot, 'modelSelection'>,
  instances: ProviderInstance[],
): string | null {
  if (!modelSelection) return null;
  const { instanceId, model } = modelSelection;
  const account = instances.find((instance) => instance.instanceId === instanceId);
  return account?.models.options.find(({ id }) => id === model)?.label || model;
}
