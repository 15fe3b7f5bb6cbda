import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { modelHasVariants, modelLevelChoice } from '../instances';

/** Stands for the level that the provider chooses itself. */
export const DEFAULT_LEVEL = 'default';

/** Another model with the level of the old one, where it has the same. */
export function moveToModel(
  instance: ProviderInstance,
  model: string,
  old: Pick<ModelSelection, 'effort' | 'variant'> | undefined,
): ModelSelection {
  const levels = modelLevelChoice(instance, model);
  const keepsEffort = levels.kind === 'effort' && levels.efforts.some((id) => id === old?.effort);
  const keepsVariant =
    levels.kind === 'variant' && levels.variants.some(({ id }) => id === old?.variant);
  return {
    instanceId: instance.instanceId,
    model,
    ...(keepsEffort && { effort: old?.effort }),
    ...(keepsVariant && { variant: old?.variant }),
  };
}

/** The same model at another level. */
export function moveToLevel(
  instance: ProviderInstance,
  { instanceId, model, variant }: ModelSelection,
  level: string,
): ModelSelection {
  const wanted = level === DEFAULT_LEVEL ? undefined : level;
  if (modelLevelChoice(instance, model).kind === 'variant') {
    return { instanceId, model, ...(wanted && { variant: wanted }) };
  }
  const keepsVariant = variant && !modelHasVariants(instance, model);
  return {
    instanceId,
    model,
    ...(wanted && { effort: wanted }),
    ...(keepsVariant && { variant }),
  };
}
