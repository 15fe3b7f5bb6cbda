import type { ConnectorSpec } from '../../engine/connectors/types';
import { aggregatorEntries, onAggregatorChange } from './aggregators';
import { automationAndDesign } from './entries/automationAndDesign';
import { commonServices } from './entries/commonServices';
import { companyApps } from './entries/companyApps';
import { craftAnything } from './entries/craftAnything';
import { financeAndWork } from './entries/financeAndWork';
import { firstTemplates, laterTemplates } from './entries/readOnlyTemplates';

/** The built-in services, in display order within each group. */
export const ConnectorCatalog: readonly ConnectorSpec[] = [
  ...commonServices,
  ...firstTemplates,
  ...companyApps,
  ...financeAndWork,
  ...laterTemplates,
  craftAnything,
  ...automationAndDesign,
].map((entry) => ({ ...entry, enabled: false }));

const remoteModes = ['oauth_dcr', 'oauth_static_app', 'api_key_vault'];

/**
 * Whether the service can be reached. Some services have no URL, because this deployment does not
 * set their address.
 */
const hasAddress = ({ authMode, url }: ConnectorSpec) => !!url || !remoteModes.includes(authMode);

/**
 * Returns the built-in services. Each published aggregator is inserted after the entry that its
 * `orderAfter` names.
 */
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

/**
 * The same array is updated in place, so that all importers see services that are published
 * later.
 */
export const connectorCatalog: ConnectorSpec[] = buildConnectorCatalog();

onAggregatorChange(() => {
  connectorCatalog.splice(0, connectorCatalog.length, ...buildConnectorCatalog());
});
