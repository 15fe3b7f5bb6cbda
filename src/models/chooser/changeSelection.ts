import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { modelHasVariants, modelLevelChoice } from '../instances';

/** The option in the list of effort levels that lets the provider choose the level. */
export const DEFAULT_LEVEL = 'default';

/** Selects another model and keeps the effort or variant if the new model has it. */
export function changeModel(
  instance: ProviderInstance,
  model: string,
  previous: Pick<ModelSelection, 'effort' | 'variant'> | undefined,
): ModelSelection {
  const levels = modelLevelChoice(instance, model);
  const keepsEffort =
    levels.kind === 'effort' && levels.efforts.some((id) => id === previous?.effort);
  const keepsVariant =
    levels.kind === 'variant' && levels.variants.some(({ id }) => id === previous?.variant);
  return {
    instanceId: instance.instanceId,
    model,
    ...(keepsEffort && { effort: previous?.effort }),
    ...(keepsVariant && { variant: previous?.variant }),
  };
}

/** Selects another effort or variant of the same model. */
export function changeLevel(
  instance: ProviderInstance,
  { instanceId, model, variant }: ModelSelection,
  level: string,
): ModelSelection {
  const newLevel = level === DEFAULT_LEVEL ? undefined : level;
  if (modelLevelChoice(instance, model).kind === 'variant') {
    return { instanceId, model, ...(newLevel && { variant: newLevel }) };
  }
  const keepsVariant = variant && !modelHasVariants(instance, model);
  return {
    instanceId,
    model,
    ...(newLevel && { effort: newLevel }),
    ...(keepsVariant && { variant }),
  };
}
