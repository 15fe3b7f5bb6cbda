import type { ConnectorSpec } from '../../engine/connectors/types';
import { companyApps } from './entries/companyApps';
import { craftAnything } from './entries/craftAnything';
import { financeAndWork } from './entries/financeAndWork';
import { firstServices } from './entries/firstServices';
import { latestServices } from './entries/latestServices';
import { firstTemplates, laterTemplates } from './entries/readOnlyTemplates';

/** The built-in services, in display order within each group. */
export const ConnectorCatalog: readonly ConnectorSpec[] = [
  ...firstServices,
  ...firstTemplates,
  ...companyApps,
  ...financeAndWork,
  ...laterTemplates,
  craftAnything,
  ...latestServices,
].map((entry) => ({ ...entry, enabled: false }));
