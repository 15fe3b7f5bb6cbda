import type { ProviderInstance } from './providerTypes';

/** Whether an account or a model server can answer now. */
export function isInstanceReady(instance: ProviderInstance): boolean {
  if (instance.unverified || !instance.available) return false;
  if (instance.driverKind === 'clineAgent') return instance.authenticated === true;
  return instance.access === 'custom' || instance.authenticated !== false;
}

/** Whether only the practice bot answers there, which cannot think. */
export const isPractice = ({ driverKind }: Pick<ProviderInstance, 'driverKind'>): boolean =>
  driverKind === 'practice';
