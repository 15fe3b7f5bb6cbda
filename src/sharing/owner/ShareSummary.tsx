import { useI18n } from '../../i18n/I18nProvider';
import { listGiven } from './listGiven';
import type { SheetPartProps } from './sharePlan';

/** What a link would give away, beside the button that makes it: much of it is set further down. */
export function ShareSummary({ form, plan }: Pick<SheetPartProps, 'form' | 'plan'>) {
  const { t } = useI18n();
  if (!plan.canCreate) return null;
  return (
    <p className="share-summary">
      {t('По этой ссылке: {value0}.', { value0: listGiven(form, plan) })}
    </p>
  );
}
