import type { ProviderInstance } from './providerTypes';

/** Whether an account or a model server can answer now. */
export function isInstanceReady(instance: ProviderInstance): boolean {
  if (instance.unverified || !instance.available) return false;
  if (instance.driverKind === 'clineAgent') return instance.authenticated === true;
  return instance.access === 'custom' || instance.authenticated !== false;
}
