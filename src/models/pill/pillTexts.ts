import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { type SharedBotRecord, sponsorProviderText } from '../../sharing/sharedBots';
import { accountLabelFor } from '../accounts';
import { modelSelectionLabelParts } from '../selection';

interface PillTexts {
  /** Null if the user has only one account of this provider family. */
  account: string | null;
  name: string;
  level: string | null;
}

export const sponsoredModelLabel = ({ modelLabel }: SharedBotRecord): string =>
  modelLabel ?? translate('seq73.sponsor_model');

/** Returns the texts of the pill, the small button that shows the model of a thread. */
export function getPillTexts(
  instances: ProviderInstance[],
  selection: ModelSelection | undefined,
  shared: SharedBotRecord | null,
): PillTexts {
  if (shared) {
    const name = `${sponsorProviderText(shared)} · ${sponsoredModelLabel(shared)}`;
    return { account: null, name, level: null };
  }
  if (!selection) return { account: null, name: translate('Модель не выбрана'), level: null };
  return {
    account: accountLabelFor(instances, selection),
    ...modelSelectionLabelParts(instances, selection),
  };
}
