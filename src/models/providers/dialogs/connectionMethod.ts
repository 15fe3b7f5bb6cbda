import type { ProviderInstance } from '../../../engine/records/providerTypes';
import type { useAction } from '../../../shell/kit/useAction';

/**
 * The state of the action that is running in a dialog. All parts of the dialog share it, so that
 * only one action runs at a time.
 */
export type Action = ReturnType<typeof useAction>;

/** The props of every form that connects a provider. */
export interface ConnectionMethodProps {
  instance: ProviderInstance;
  action: Action;
  /** Switches bots to the provider once it can answer. */
  apply: () => Promise<unknown>;
  onClose: () => void;
}
