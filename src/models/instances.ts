/*
 * Answers questions about a provider account: whether it can be used, what it lacks, which models
 * it offers and how their thinking level is set. The functions are pure and read only the account
 * they are given. A model is looked up by ID among the account's options, and its own data goes
 * before that of the account. Variants take precedence over effort levels, and isVariantAllowed
 * builds on the same choice, so the offered and the accepted variants agree.
 */
import { isInstanceReady, isPracticeInstance } from '../engine/records/isInstanceReady';
import type { ModelOption, ModelVariant, ProviderInstance } from '../engine/records/providerTypes';

export { isInstanceReady, isPracticeInstance as isPractice };

export const isOwnReadyInstance = (instance: ProviderInstance): boolean =>
  isInstanceReady(instance) && !instance.freeFallback;

export type Readiness = 'ready' | 'signin' | 'setup';

/** What an account still needs before it can answer. */
export function instanceReadiness(instance: ProviderInstance): Readiness {
  if (isInstanceReady(instance)) return 'ready';
  // Only an explicit false asks for a sign-in. If the sign-in state is unknown or the provider is
  // unavailable, the account needs setup.
  return instance.available && instance.authenticated === false ? 'signin' : 'setup';
}

/**
 * Options with an empty ID are dropped. The default model steps in, with its ID as the label, only
 * if nothing else is left; without a default the result is empty.
 */
export function instanceModelOptions({ models }: ProviderInstance): ModelOption[] {
  const options = models.options.filter(({ id }) => id !== '');
  if (options.length > 0 || !models.default) return options;
  return [{ id: models.default, label: models.default }];
}

const findModelOption = (instance: ProviderInstance, model: string) =>
  instance.models.options.find(({ id }) => id === model);

/** Whether the provider reports that the model cannot use tools. */
export const lacksTools = (instance: ProviderInstance | undefined, model: string): boolean =>
  instance !== undefined && findModelOption(instance, model)?.lacksTools === true;

const effortOrder = ['minimal', 'low', 'medium', 'high', 'xhigh', 'max'];

/**
 * An unknown level gets rank 6, one past "max", instead of the -1 that would put it first.
 */
const getEffortRank = (effort: string) => {
  const place = effortOrder.indexOf(effort);
  return place === -1 ? effortOrder.length : place;
};

/** The effort levels of a model from low to high. Unknown levels come last. */
export function modelEfforts(instance: ProviderInstance, model: string): string[] {
  const modelOwnEfforts = findModelOption(instance, model)?.efforts;
  // An empty list on the model counts as missing, so the levels of the account are used.
  const efforts = modelOwnEfforts?.length ? modelOwnEfforts : (instance.models.efforts ?? []);
  // Sorts a copy, because sort would reorder the account's own array. The levels max, turbo, low
  // become low, max, turbo; several unknown levels keep their given order.
  return [...efforts].sort((one, other) => getEffortRank(one) - getEffortRank(other));
}

export type ModelLevels =
  | { kind: 'variant'; variants: ModelVariant[] }
  | { kind: 'effort'; efforts: string[] }
  | { kind: 'none' };

/** The variants of a model, or else its effort levels. */
export function modelLevelChoice(instance: ProviderInstance, model: string): ModelLevels {
  const option = findModelOption(instance, model);
  // "default" means that no variant is picked, so it is not offered as one.
  const variants = option?.variants?.filter(({ id }) => id !== '' && id !== 'default') ?? [];
  if (variants.length > 0) return { kind: 'variant', variants };
  const efforts = modelEfforts(instance, model);
  return efforts.length > 0 ? { kind: 'effort', efforts } : { kind: 'none' };
}

/** Whether a model has variants, even if they are not listed. */
export const modelHasVariants = (instance: ProviderInstance, model: string): boolean =>
  instance.capabilities?.modelVariants === true ||
  findModelOption(instance, model)?.variants?.some(({ id }) => id !== '') === true;

export function isVariantAllowed(
  instance: ProviderInstance,
  model: string,
  variant: string | undefined,
): boolean {
  // No variant is always fine, and a model without variants has nothing to check against.
  if (!variant || !modelHasVariants(instance, model)) return true;
  const listed = findModelOption(instance, model)?.variants ?? [];
  const levels = modelLevelChoice(instance, model);
  if (levels.kind === 'variant') return levels.variants.some(({ id }) => id === variant);
  // Reached when the model has variants but none that can be offered. If none are listed, there is
  // no basis for a refusal and any name passes; otherwise only "default" does.
  return listed.length === 0 || variant === 'default';
}
