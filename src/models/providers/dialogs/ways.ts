import type { ProviderInstance } from '../../../engine/records/providerTypes';
import type { useAction } from '../../../shell/kit/useAction';

/** What the user has started in a dialog, one thing at a time for all its parts. */
export type Action = ReturnType<typeof useAction>;

/** What each way to connect a provider gets from the dialog around it. */
export interface WayProps {
  instance: ProviderInstance;
  action: Action;
  /** Moves bots to the provider once it can answer. */
  apply: () => Promise<unknown>;
  onClose: () => void;
}
