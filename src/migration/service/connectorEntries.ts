import { connectorCatalog } from '../../connectors/catalog/catalog';
import { isOneClickOAuth } from '../../connectors/setup/oneClick';
import type { CatalogueEntry } from '../converters/connectorMatch';

/** The services that an imported app can be connected to. */
export const connectorEntries = (): CatalogueEntry[] =>
  connectorCatalog.map((spec) => ({
    id: spec.id,
    name: spec.name,
    urls: [spec.url, ...(spec.regions ?? []).map(({ url }) => url)].filter(
      (url) => url !== undefined,
    ),
    isAggregator: spec.group === 'aggregators',
    isOneClick: isOneClickOAuth(spec),
  }));
