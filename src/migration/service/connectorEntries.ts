import { connectorCatalog } from '../../connectors/catalog/catalog';
import { isOneClickOAuth } from '../../connectors/setup/oneClick';
import type { CatalogueEntry } from '../converters/connectorMatch';

/** Returns the catalogue entries that imported apps can be matched with. */
export const listConnectorEntries = (): CatalogueEntry[] =>
  connectorCatalog.map((spec) => ({
    id: spec.id,
    name: spec.name,
    urls: [spec.url, ...(spec.regions ?? []).map(({ url }) => url)].filter(
      (url) => url !== undefined,
    ),
    isAggregator: spec.group === 'aggregators',
    isOneClick: isOneClickOAuth(spec),
  }));
