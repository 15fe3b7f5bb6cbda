import type { Workspace } from '../context';
import { listInstances } from '../reach/models/providers';
import { priceOf } from '../reach/models/usage';
import { starterInstance } from '../reach/starter/instance';
import { SharingRefusal } from './refusals';
import type { LentModel, Terms } from './terms';

/** The model of the engine that answers where the owner lends none. */
const pool: LentModel = {
  instanceId: starterInstance.instanceId,
  model: starterInstance.models.default,
  models: starterInstance.models.options.map(({ id, label }) => ({ id, label })),
  providerLabel: starterInstance.displayName,
};

/** A page names the models by their ids alone. */
export function withLabels(w: Workspace, lent: LentModel): LentModel {
  const account = listInstances(w).find(({ instanceId }) => instanceId === lent.instanceId);
  const known = new Map(account?.models.options.map(({ id, label }) => [id, label]));
  const models = lent.models.map(({ id, label }) => ({
    id,
    label: label === id ? (known.get(id) ?? id) : label,
  }));
  return { ...lent, models };
}

/** A budget in dollars holds only for models of which somebody knows the price. */
export function needPrices(w: Workspace, { lent, cap }: Pick<Terms, 'lent' | 'cap'>): void {
  if (!lent || cap.unit !== 'usd' || cap.amount === null) return;
  for (const { id: model } of lent.models) {
    const tokens = { input: 1, cachedInput: 0, output: 1 };
    const { isBilled, cost } = priceOf(w, { instanceId: lent.instanceId, model }, tokens);
    if (isBilled && cost === null) throw new SharingRefusal('ERR_PRICE_UNKNOWN');
  }
}

/** What answers a guest: the chosen model as long as it is lent, else the one that the owner has named. */
export function lentModelOf({ lent = pool }: Pick<Terms, 'lent'>, chosen?: string): LentModel {
  const isLent = lent.models.some(({ id }) => id === chosen);
  return chosen !== undefined && isLent ? { ...lent, model: chosen } : lent;
}
