import type { ConnectorSpec } from '../../../engine/connectors/types';
import type { ConnectorCardState } from '../cardState';
import type { Storefront } from '../createStorefront';

/** The props that all parts of a connector card share. */
export interface CardPartProps {
  spec: ConnectorSpec;
  card: ConnectorCardState;
  storefront: Storefront;
}
