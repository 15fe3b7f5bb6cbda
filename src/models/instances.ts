import { isInstanceReady, isPracticeInstance } from '../engine/records/isInstanceReady';
import type { ModelOption, ModelVariant, ProviderInstance } from '../engine/records/providerTypes';

export { isInstanceReady, isPracticeInstance as isPractice };

export const isOwnReadyInstance = (instance: ProviderInstance): boolean =>
  isInstanceReady(instance) && !instance.freeFallback;

export type Readiness = 'ready' | 'signin' | 'setup';

/** What an account still lacks before it can answer. */
export function instanceReadiness(instance: ProviderInstance): Readiness {
  if (isInstanceReady(instance)) return 'ready';
  return instance.available && instance.authenticated === false ? 'signin' : 'setup';
}

export function instanceModelOptions({ models }: ProviderInstance): ModelOption[] {
  const options = models.options.filter(({ id }) => id !== '');
  if (options.length > 0 || !models.default) return options;
  return [{ id: models.default, label: models.default }];
}

const optionOf = (instance: ProviderInstance, model: string) =>
  instance.models.options.find(({ id }) => id === model);

/** Whether a model is known to answer without tools. */
export const lacksTools = (instance: ProviderInstance | undefined, model: string): boolean =>
  instance !== undefined && optionOf(instance, model)?.lacksTools === true;

const effortOrder = ['minimal', 'low', 'medium', 'high', 'xhigh', 'max'];

const effortPlace = (effort: string) => {
  const place = effortOrder.indexOf(effort);
  return place === -1 ? effortOrder.length : place;
};

/** The levels of a model from the least thinking to the most; unknown ones come last. */
export function modelEfforts(instance: ProviderInstance, model: string): string[] {
  const own = optionOf(instance, model)?.efforts;
  const efforts = own?.length ? own : (instance.models.efforts ?? []);
  return [...efforts].sort((one, other) => effortPlace(one) - effortPlace(other));
}

export type ModelLevels =
  | { kind: 'variant'; variants: ModelVariant[] }
  | { kind: 'effort'; efforts: string[] }
  | { kind: 'none' };

/** What a model can be told about how hard to think. Its own named variants outrank efforts. */
export function modelLevelChoice(instance: ProviderInstance, model: string): ModelLevels {
  const option = optionOf(instance, model);
  const variants = option?.variants?.filter(({ id }) => id !== '' && id !== 'default') ?? [];
  if (variants.length > 0) return { kind: 'variant', variants };
  const efforts = modelEfforts(instance, model);
  return efforts.length > 0 ? { kind: 'effort', efforts } : { kind: 'none' };
}

/** Whether a model has variants of its own, also where they are not listed. */
export const modelHasVariants = (instance: ProviderInstance, model: string): boolean =>
  instance.capabilities?.modelVariants === true ||
  optionOf(instance, model)?.variants?.some(({ id }) => id !== '') === true;

export function isVariantAllowed(
  instance: ProviderInstance,
  model: string,
  variant: string | undefined,
): boolean {
  if (!variant || !modelHasVariants(instance, model)) return true;
  const listed = optionOf(instance, model)?.variants ?? [];
  const levels = modelLevelChoice(instance, model);
  if (levels.kind === 'variant') return levels.variants.some(({ id }) => id === variant);
  return listed.length === 0 || variant === 'default';
}
