import type { ModelSelection } from '../../wire';

const LENT = 'sponsor:';

/** Under which name a guest's bot knows the model that is lent to it. */
export const lentInstanceOf = (grantId: string): string => LENT + grantId;

/** The grant that such a name means. */
export const grantIdIn = ({ instanceId }: Pick<ModelSelection, 'instanceId'>): string =>
  instanceId.slice(LENT.length);

export const isLentModel = ({ instanceId }: Pick<ModelSelection, 'instanceId'>): boolean =>
  instanceId.startsWith(LENT);
