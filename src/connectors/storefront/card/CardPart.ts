import type { ConnectorSpec } from '../../../engine/connectors/types';
import type { ConnectorCardState } from '../cardState';
import type { Storefront } from '../createStorefront';

/** What the parts of a service's card are drawn from. */
export interface CardPartProps {
  spec: ConnectorSpec;
  card: ConnectorCardState;
  storefront: Storefront;
}
