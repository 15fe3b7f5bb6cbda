import type { ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances } from '../../engine/records/shareableInstances';
import { providerAccountLabel } from '../accounts';
import type { StarterAccess } from '../starter/useStarterAccess';

const STARTER_OPERATOR = 'tolva';

export interface Operator {
  id: string;
  label: string;
  title: string;
  /** Undefined for the free allowance until the engine has created its account. */
  instance?: ProviderInstance;
}

type Starter = Pick<StarterAccess, 'isOffered' | 'starterInstanceId'>;

/**
 * Lists the operators, which run the models: Tolva itself, if the engine grants a free allowance,
 * and the user's accounts.
 */
export function listOperators(
  instances: ProviderInstance[],
  { isOffered, starterInstanceId }: Starter,
): Operator[] {
  const accounts = shareableInstances(instances).filter(
    ({ instanceId }) => instanceId !== starterInstanceId,
  );
  const accountOperators = accounts.map((instance) => ({
    id: instance.instanceId,
    label: providerAccountLabel(instance, accounts),
    title: instance.displayName,
    instance,
  }));
  return isOffered
    ? [{ id: STARTER_OPERATOR, label: 'Tolva', title: 'Tolva' }, ...accountOperators]
    : accountOperators;
}

/**
 * Returns the operator that the user has just picked, else that of the current model, else the
 * user's first account.
 */
export function findOperator(
  operators: Operator[],
  picked: string | null,
  current: string | undefined,
  { starterInstanceId }: Starter,
): Operator | undefined {
  const currentOperator = current === starterInstanceId ? STARTER_OPERATOR : current;
  return (
    operators.find(({ id }) => id === picked) ??
    operators.find(({ id }) => id === currentOperator) ??
    operators.find(({ instance }) => instance) ??
    operators[0]
  );
}
