/*
 * Picks a provider's short status text, which callers translate; the ready wording can be
 * replaced.
 */
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { isInstanceReady } from '../instances';

export function readinessText(instance: ProviderInstance, ready = 'Готово'): string {
  if (isInstanceReady(instance)) return ready;
  // Only an explicit false asks for sign-in; an unknown value means setup.
  const needsSignIn = instance.available && instance.authenticated === false;
  return needsSignIn ? 'Нужен вход' : 'Нужна настройка';
}
