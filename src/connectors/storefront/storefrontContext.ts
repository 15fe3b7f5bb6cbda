import type { ConnectorSpec } from '../../engine/connectors/types';
import type { Store } from '../../engine/store';
import type { VaultItem } from '../setup/checks';
import type { ConnectorWorkspace } from '../setup/connectorWorkspace';
import type { MintDesktopCapabilities } from '../setup/mintDesktop';
import { type ConnectorCardState, initialConnectorCardState } from './cardState';

export interface StorefrontState {
  /** The state of each card by connector id. Cards that the user has not changed are missing. */
  cards: Readonly<Record<string, ConnectorCardState>>;
  /** Message about the service that was last switched on or off. */
  statusLine: string | null;
  vaultItems: readonly VaultItem[];
  mint: MintDesktopCapabilities;
}

/** The data that all actions of the open catalogue share. */
export interface StorefrontContext {
  workspace: ConnectorWorkspace;
  store: Store<StorefrontState>;
  isCloud: boolean;
  /**
   * Client secrets by connector id. They are kept out of the store, so that they are never
   * rendered.
   */
  clientSecrets: Map<string, string>;
  isOpen: boolean;
  /** True while pending sign-ins are being checked. */
  isRechecking: boolean;
}

export const getCardState = (
  { store }: StorefrontContext,
  spec: ConnectorSpec,
): ConnectorCardState => store.get().cards[spec.id] ?? initialConnectorCardState(spec);

export function patchCardState(
  context: StorefrontContext,
  spec: ConnectorSpec,
  changes: Partial<ConnectorCardState>,
): void {
  const current = getCardState(context, spec);
  const card = { ...current, ...changes };
  const fields = Object.keys(changes) as (keyof ConnectorCardState)[];
  if (fields.every((field) => card[field] === current[field])) return;
  context.store.set(({ cards }) => ({ cards: { ...cards, [spec.id]: card } }));
}
