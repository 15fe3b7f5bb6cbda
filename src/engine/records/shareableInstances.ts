import { isInstanceReady, isPractice } from './instanceReady';
import type { ProviderInstance } from './providerTypes';

/** The user's own accounts that can answer now. What others lend is not theirs to share. */
export const shareableInstances = (instances: ProviderInstance[]): ProviderInstance[] =>
  instances.filter(
    (one) => !one.missing && !one.instanceId.startsWith('sponsor:') && isInstanceReady(one),
  );

const freePoolId = /^(free|tolva[-_]?(free|pool|starter)|managed[-_]?pool)$/i;

/** Whether an account belongs to everybody and not to the user, as practice does. Nobody can lend it. */
export const isFreePoolInstance = (instanceId: string, instances: ProviderInstance[]): boolean =>
  freePoolId.test(instanceId.trim()) ||
  instances.some((one) => one.instanceId === instanceId && (one.freeFallback || isPractice(one)));

export const withoutFreePool = (instances: ProviderInstance[]): ProviderInstance[] =>
  instances.filter(({ instanceId }) => !isFreePoolInstance(instanceId, instances));
