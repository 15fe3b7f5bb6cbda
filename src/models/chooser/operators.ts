import type { ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances } from '../../engine/records/shareableInstances';
import { providerAccountLabel } from '../accounts';
import type { StarterAccess } from '../starter/useStarterAccess';

const STARTER_OPERATOR = 'tolva';

export interface Operator {
  id: string;
  label: string;
  title: string;
  /** The free allowance is there before its account is. */
  instance?: ProviderInstance;
}

type Starter = Pick<StarterAccess, 'isOffered' | 'starterInstanceId'>;

/** Who can run a model: the free allowance, where the engine grants one, and the user's accounts. */
export function listOperators(
  instances: ProviderInstance[],
  { isOffered, starterInstanceId }: Starter,
): Operator[] {
  const accounts = shareableInstances(instances).filter(
    ({ instanceId }) => instanceId !== starterInstanceId,
  );
  const own = accounts.map((instance) => ({
    id: instance.instanceId,
    label: providerAccountLabel(instance, accounts),
    title: instance.displayName,
    instance,
  }));
  return isOffered ? [{ id: STARTER_OPERATOR, label: 'Tolva', title: 'Tolva' }, ...own] : own;
}

/** The one that was picked, else the one that answers now, else an account of the user's own. */
export function findOperator(
  operators: Operator[],
  picked: string | null,
  current: string | undefined,
  { starterInstanceId }: Starter,
): Operator | undefined {
  const answering = current === starterInstanceId ? STARTER_OPERATOR : current;
  return (
    operators.find(({ id }) => id === picked) ??
    operators.find(({ id }) => id === answering) ??
    operators.find(({ instance }) => instance) ??
    operators[0]
  );
}
