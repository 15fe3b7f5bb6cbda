/*
 * Draws a badge with a check for a ready provider, otherwise the capitalised first character of
 * its name, and hides it from screen readers.
 */
import { Check } from 'lucide-react';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { isInstanceReady } from '../instances';

export function ProviderMark({ instance }: { instance: ProviderInstance }) {
  const isReady = isInstanceReady(instance);
  return (
    <span className={isReady ? 'provider-mark is-ready' : 'provider-mark'} aria-hidden="true">
      {isReady ? <Check /> : instance.displayName.charAt(0).toUpperCase()}
    </span>
  );
}
