import type { ConnectorSpec } from '../../engine/connectors/types';
import type { Store } from '../../engine/store';
import type { VaultItem } from '../setup/checks';
import type { ConnectorWorkspace } from '../setup/connectorWorkspace';
import type { MintDesktopCapabilities } from '../setup/mintDesktop';
import { type ConnectorCardState, initialConnectorCardState } from './cardState';

export interface StorefrontValues {
  /** By the connectors' ids; a card that was not touched yet is missing. */
  cards: Readonly<Record<string, ConnectorCardState>>;
  /** What was switched on or off last. */
  statusLine: string | null;
  vaultItems: readonly VaultItem[];
  mint: MintDesktopCapabilities;
}

/** What the ways to connect a service share. */
export interface StorefrontDesk {
  workspace: ConnectorWorkspace;
  store: Store<StorefrontValues>;
  isCloud: boolean;
  /** Client secrets on their way to the engine, by connector. Nothing draws them. */
  typedSecrets: Map<string, string>;
  isOpen: boolean;
  /** The sign-ins that were begun are being looked at. */
  isRechecking: boolean;
}

export const cardOf = ({ store }: StorefrontDesk, spec: ConnectorSpec): ConnectorCardState =>
  store.get().cards[spec.id] ?? initialConnectorCardState(spec);

export function patchCardState(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
  changes: Partial<ConnectorCardState>,
): void {
  const known = cardOf(desk, spec);
  const card = { ...known, ...changes };
  const fields = Object.keys(changes) as (keyof ConnectorCardState)[];
  if (fields.every((field) => card[field] === known[field])) return;
  desk.store.set(({ cards }) => ({ cards: { ...cards, [spec.id]: card } }));
}
