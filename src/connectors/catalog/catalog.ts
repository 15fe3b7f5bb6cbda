import type { ConnectorSpec } from '../../engine/connectors/types';
import { aggregatorEntries, onAggregatorChange } from './aggregators';
import { ConnectorCatalog } from './staticTable';

const remoteModes = ['oauth_dcr', 'oauth_static_app', 'api_key_vault'];

/** A service whose address this deployment does not set cannot be reached. */
const hasAddress = ({ authMode, url }: ConnectorSpec) => !!url || !remoteModes.includes(authMode);

/** The built-in services, each published aggregator right after the entry that it names. */
export function buildConnectorCatalog(): ConnectorSpec[] {
  const catalog = ConnectorCatalog.filter(hasAddress);
  const takenIds = new Set(ConnectorCatalog.map(({ id }) => id));
  for (const { spec, orderAfter } of aggregatorEntries()) {
    if (takenIds.has(spec.id)) continue;
    takenIds.add(spec.id);
    const anchor = catalog.findIndex(({ id }) => id === orderAfter);
    catalog.splice(anchor === -1 ? catalog.length : anchor + 1, 0, spec);
  }
  return catalog;
}

/** One list for the life of the page: whoever holds it sees the services that arrive later. */
export const connectorCatalog: ConnectorSpec[] = buildConnectorCatalog();

onAggregatorChange(() => {
  connectorCatalog.splice(0, connectorCatalog.length, ...buildConnectorCatalog());
});
