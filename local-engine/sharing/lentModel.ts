import type { Workspace } from '../context';
import { calculateCost } from '../integrations/models/modelUsage';
import { listInstances } from '../integrations/models/providers';
import { starterInstance } from '../integrations/starter/starterInstance';
import { SharingError } from './sharingErrors';
import type { LentModel, Terms } from './terms';

/** The engine's shared model, used if the owner lends none. */
const poolModel: LentModel = {
  instanceId: starterInstance.instanceId,
  model: starterInstance.models.default,
  models: starterInstance.models.options.map(({ id, label }) => ({ id, label })),
  providerLabel: starterInstance.displayName,
};

/**
 * Adds the names of the models that a guest can choose, because the client sends only the ids of
 * some of them.
 */
export function addModelLabels(w: Workspace, lent: LentModel): LentModel {
  const account = listInstances(w).find(({ instanceId }) => instanceId === lent.instanceId);
  const labels = new Map(account?.models.options.map(({ id, label }) => [id, label]));
  const models = lent.models.map(({ id, label }) => ({
    id,
    label: label === id ? (labels.get(id) ?? id) : label,
  }));
  return { ...lent, models };
}

/** A budget in dollars works only for models with a known price. */
export function requireKnownPrices(w: Workspace, { lent, cap }: Pick<Terms, 'lent' | 'cap'>): void {
  if (!lent || cap.unit !== 'usd' || cap.amount === null) return;
  for (const { id: model } of lent.models) {
    const tokens = { input: 1, cachedInput: 0, output: 1 };
    const { isBilled, cost } = calculateCost(w, { instanceId: lent.instanceId, model }, tokens);
    if (isBilled && cost === null) throw new SharingError('ERR_PRICE_UNKNOWN');
  }
}

/**
 * Returns the model that the guest has chosen, or the owner's default if the chosen one is no
 * longer lent.
 */
export function getLentModel(
  { lent = poolModel }: Pick<Terms, 'lent'>,
  chosen?: string,
): LentModel {
  const isLent = lent.models.some(({ id }) => id === chosen);
  return chosen !== undefined && isLent ? { ...lent, model: chosen } : lent;
}
