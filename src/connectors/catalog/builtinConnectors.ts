import type { ConnectorSpec } from '../../engine/connectors/types';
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
