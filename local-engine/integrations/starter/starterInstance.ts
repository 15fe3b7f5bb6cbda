import type { ModelSelection } from '../../wire';

/** The model of the free messages. It answers from the practice script. */
export const starterInstance = {
  instanceId: 'tolva-starter',
  displayName: 'Tolva Starter',
  driverKind: 'starter',
  access: 'custom',
  readOnly: true,
  snapshot: { state: 'available', authenticated: true, version: '1' },
  capabilities: {},
  authentication: null,
  models: {
    default: 'tolva-starter',
    options: [{ id: 'tolva-starter', label: 'Tolva Starter', contextWindow: 200_000 }],
  },
};

/**
 * Compares the instance and ignores the model, so a selection that names another model of this
 * instance still counts as the free one.
 */
export const isStarter = ({ instanceId }: Pick<ModelSelection, 'instanceId'>): boolean =>
  instanceId === starterInstance.instanceId;
