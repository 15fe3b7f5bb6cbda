import { useI18n } from '../../i18n/I18nProvider';
import type { SheetPartProps } from './sharePlan';
import { summarizeShare } from './summarizeShare';

/** Summarizes what the link will share. Many of the settings are further down, out of view. */
export function ShareSummary({ form, plan }: Pick<SheetPartProps, 'form' | 'plan'>) {
  const { t } = useI18n();
  if (!plan.canCreate) return null;
  return (
    <p className="share-summary">
      {t('По этой ссылке: {value0}.', { value0: summarizeShare(form, plan) })}
    </p>
  );
}
