import type { ProviderInstance } from '../../engine/records/providerTypes';

/** Creates an account that is ready to answer with one model. */
export const makeInstance = (
  instanceId: string,
  displayName = instanceId,
  values: Partial<ProviderInstance> = {},
): ProviderInstance =>
  ({
    instanceId,
    displayName,
    driverKind: '',
    access: 'subscription',
    available: true,
    models: { default: 'sonnet', options: [] },
    ...values,
  }) as unknown as ProviderInstance;
