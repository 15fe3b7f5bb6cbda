import type { ProviderInstance } from '../../../engine/records/providerTypes';
import type { useAction } from '../../../shell/kit/useAction';

/** The running action of a dialog. All its parts share it, so that only one runs at a time. */
export type Action = ReturnType<typeof useAction>;

/** The props of every form that connects a provider. */
export interface ConnectionMethodProps {
  instance: ProviderInstance;
  action: Action;
  /** Switches bots to the provider once it can answer. */
  apply: () => Promise<unknown>;
  onClose: () => void;
}
