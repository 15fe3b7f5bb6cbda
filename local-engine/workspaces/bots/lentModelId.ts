import type { ModelSelection } from '../../wire';

const LENT_PREFIX = 'sponsor:';

/** The `instanceId` under which a guest's bot uses a lent model. */
export const lentInstanceId = (grantId: string): string => LENT_PREFIX + grantId;

export const grantIdOf = ({ instanceId }: Pick<ModelSelection, 'instanceId'>): string =>
  instanceId.slice(LENT_PREFIX.length);

export const isLentModel = ({ instanceId }: Pick<ModelSelection, 'instanceId'>): boolean =>
  instanceId.startsWith(LENT_PREFIX);
