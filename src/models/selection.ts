/*
 * Turns a chosen account, model and level into text for display. The name comes from the model's
 * label, the level from the variant, the effort or the default, in that order. Each lookup has a
 * fallback, so a selection whose account or model has vanished still gets a readable label.
 */
import type { ProviderInstance } from '../engine/records/providerTypes';
import type { ModelSelection } from '../engine/records/types';
import { translate } from '../i18n/translate';
import { shortModelLabel } from './accounts';
import { modelHasVariants, modelLevelChoice } from './instances';

/** Identifies the account and the model. The effort and the variant do not matter. */
export const selectionKey = ({ instanceId, model }: ModelSelection): string =>
  `${instanceId}::${model}`;

/**
 * The values are translation keys, translated at each call and not here, so the map does not
 * depend on the language at loading.
 */
const effortNames = new Map([
  ['minimal', 'Минимальная'],
  ['low', 'Низкая'],
  ['medium', 'Средняя'],
  ['high', 'Высокая'],
  ['xhigh', 'Очень высокая'],
  ['max', 'Максимальная'],
]);

export function effortLabel(effort: string | undefined): string {
  if (!effort) return translate('По умолчанию');
  const name = effortNames.get(effort);
  // An effort not in the map is shown with a capital first letter, so "turbo" becomes "Turbo".
  return name ? translate(name) : effort.charAt(0).toUpperCase() + effort.slice(1);
}

const findModelOption = (instance: ProviderInstance | undefined, model: string) =>
  instance?.models.options.find(({ id }) => id === model);

/**
 * Falls back to the variant's id if the model or variant is not found.
 */
export const variantLabel = (instance: ProviderInstance, model: string, variant: string): string =>
  findModelOption(instance, model)?.variants?.find(({ id }) => id === variant)?.label ?? variant;

function levelLabel(instance: ProviderInstance | undefined, selection: ModelSelection) {
  const { model, variant, effort } = selection;
  // A variant left over from another model is passed over here, and the effort gets its turn.
  if (instance && variant && modelHasVariants(instance, model)) {
    return variantLabel(instance, model, variant);
  }
  if (effort) return effortLabel(effort);
  // Nothing was chosen. A model with levels then shows the default, as in "Model M · Default",
  // while one without levels, or a missing account, gives null and no suffix.
  const hasLevels = instance !== undefined && modelLevelChoice(instance, model).kind !== 'none';
  return hasLevels ? effortLabel(undefined) : null;
}

/** Returns the display name of a selection, also if its account no longer exists. */
export function modelSelectionLabelParts(
  instances: ProviderInstance[],
  selection: ModelSelection,
): { name: string; level: string | null } {
  const instance = instances.find(({ instanceId }) => instanceId === selection.instanceId);
  // An empty label also falls back to the model id, which ?? would not do.
  const label = findModelOption(instance, selection.model)?.label || selection.model;
  return { name: shortModelLabel(label), level: levelLabel(instance, selection) };
}

export function modelSelectionLabel(
  instances: ProviderInstance[],
  selection: ModelSelection,
): string {
  const { name, level } = modelSelectionLabelParts(instances, selection);
  return level ? `${name} · ${level}` : name;
}
