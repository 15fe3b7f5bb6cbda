/*
 * Gives the label of a bot's selected model, or the model's id if the account, the option or its
 * label is missing, and null without a selection.
 */
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Bot } from '../../engine/records/types';

export function modelName(
  { modelSelection }: Pick<Bot, 'modelSelection'>,
  instances: ProviderInstance[],
): string | null {
  if (!modelSelection) return null;
  const { instanceId, model } = modelSelection;
  const account = instances.find((instance) => instance.instanceId === instanceId);
  return account?.models.options.find(({ id }) => id === model)?.label || model;
}
