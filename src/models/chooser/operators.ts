import type { ProviderInstance } from '../../engine/records/providerTypes';
import { hasScreen } from '../../shell/screens/table';
import { providerAccountLabel, shareableInstances } from '../accounts';

const STARTER_INSTANCE = 'tolva-starter';
export const STARTER_OPERATOR = 'tolva';

export interface Operator {
  id: string;
  label: string;
  title: string;
  instance: ProviderInstance;
}

/** Who can run a model: the free allowance, where the engine has one, and the user's accounts. */
export function listOperators(instances: ProviderInstance[]): Operator[] {
  const starter = hasScreen('StarterOperatorPanel')
    ? instances.find(({ instanceId }) => instanceId === STARTER_INSTANCE)
    : undefined;
  const accounts = shareableInstances(instances).filter((one) => one !== starter);
  const own = accounts.map((instance) => ({
    id: instance.instanceId,
    label: providerAccountLabel(instance, accounts),
    title: instance.displayName,
    instance,
  }));
  if (!starter) return own;
  return [{ id: STARTER_OPERATOR, label: 'Tolva', title: 'Tolva', instance: starter }, ...own];
}

/** The one that was picked, else the one that answers now, else an account of the user's own. */
export const findOperator = (
  operators: Operator[],
  picked: string | null,
  currentInstance: string | undefined,
): Operator | undefined =>
  operators.find(({ id }) => id === picked) ??
  operators.find(({ instance }) => instance.instanceId === currentInstance) ??
  operators.find(({ id }) => id !== STARTER_OPERATOR) ??
  operators[0];
