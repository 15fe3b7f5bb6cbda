import type { ModelOption, ModelVariant, ProviderInstance } from '../engine/records/providerTypes';

/** Whether an account or a model server can answer now. */
export function isInstanceReady(instance: ProviderInstance): boolean {
  if (instance.unverified || !instance.available) return false;
  if (instance.driverKind === 'clineAgent') return instance.authenticated === true;
  return instance.access === 'custom' || instance.authenticated !== false;
}

export const isOwnReadyInstance = (instance: ProviderInstance): boolean =>
  isInstanceReady(instance) && !instance.freeFallback;

export function instanceModelOptions({ models }: ProviderInstance): ModelOption[] {
  const options = models.options.filter(({ id }) => id !== '');
  if (options.length > 0 || !models.default) return options;
  return [{ id: models.default, label: models.default }];
}

const optionOf = (instance: ProviderInstance, model: string) =>
  instance.models.options.find(({ id }) => id === model);

export type ModelLevels =
  | { kind: 'variant'; variants: ModelVariant[] }
  | { kind: 'effort'; efforts: string[] }
  | { kind: 'none' };

/** What a model can be told about how hard to think. Its own named variants outrank efforts. */
export function modelLevelChoice(instance: ProviderInstance, model: string): ModelLevels {
  const option = optionOf(instance, model);
  const variants = option?.variants?.filter(({ id }) => id !== '' && id !== 'default') ?? [];
  if (variants.length > 0) return { kind: 'variant', variants };
  const efforts = option?.efforts?.length ? option.efforts : (instance.models.efforts ?? []);
  return efforts.length > 0 ? { kind: 'effort', efforts } : { kind: 'none' };
}

export function isVariantAllowed(
  instance: ProviderInstance,
  model: string,
  variant: string | undefined,
): boolean {
  const listed = optionOf(instance, model)?.variants ?? [];
  const hasVariants = instance.capabilities?.modelVariants === true || listed.length > 0;
  if (!variant || !hasVariants) return true;
  const levels = modelLevelChoice(instance, model);
  if (levels.kind === 'variant') return levels.variants.some(({ id }) => id === variant);
  return listed.length === 0 || variant === 'default';
}
