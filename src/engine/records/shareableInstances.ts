import { isInstanceReady, isPracticeInstance } from './isInstanceReady';
import type { ProviderInstance } from './providerTypes';

/**
 * Returns the user's own accounts that can answer now. Accounts that were lent to the user cannot
 * be shared.
 */
export const shareableInstances = (instances: ProviderInstance[]): ProviderInstance[] =>
  instances.filter(
    (one) => !one.missing && !one.instanceId.startsWith('sponsor:') && isInstanceReady(one),
  );

const freePoolId = /^(free|tolva[-_]?(free|pool|starter)|managed[-_]?pool)$/i;

/** True for accounts that are free for everyone, such as practice. They cannot be lent. */
export const isFreePoolInstance = (instanceId: string, instances: ProviderInstance[]): boolean =>
  freePoolId.test(instanceId.trim()) ||
  instances.some(
    (one) => one.instanceId === instanceId && (one.freeFallback || isPracticeInstance(one)),
  );

export const withoutFreePool = (instances: ProviderInstance[]): ProviderInstance[] =>
  instances.filter(({ instanceId }) => !isFreePoolInstance(instanceId, instances));
