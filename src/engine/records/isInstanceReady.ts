import type { ProviderInstance } from './providerTypes';

/** True if an account or a model server can answer now. */
export function isInstanceReady(instance: ProviderInstance): boolean {
  if (instance.unverified || !instance.available) return false;
  if (instance.driverKind === 'clineAgent') return instance.authenticated === true;
  return instance.access === 'custom' || instance.authenticated !== false;
}

/** True for the built-in practice bot, which has no model. */
export const isPracticeInstance = ({ driverKind }: Pick<ProviderInstance, 'driverKind'>): boolean =>
  driverKind === 'practice';

/**
 * True if users can sign in with a subscription of theirs. Otherwise they connect providers by API
 * key.
 */
export const offersSubscriptions = (instances: ProviderInstance[]): boolean =>
  instances.some(({ access }) => access === 'subscription');
