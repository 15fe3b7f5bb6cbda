import { useI18n } from '../../i18n/I18nProvider';
import { isSealed } from './shareForm';
import type { SheetPartProps } from './sharePlan';

/** What a link would give away, beside the button that makes it: much of it is set further down. */
export function ShareSummary({ form, plan }: Pick<SheetPartProps, 'form' | 'plan'>) {
  const { t } = useI18n();
  if (!plan.canCreate) return null;
  const chats = {
    full_history: t('вся ваша переписка с ботом'),
    recent_50: t('последние 50 сообщений'),
    profile_only: t('ни одного вашего чата'),
    fresh_only: t('ни одного вашего чата'),
  };
  const given = [
    chats[plan.history],
    form.hasKnowledge && !isSealed(form) && t('то, что бот помнит и умеет'),
    form.opensComputer && !isSealed(form) && t('работа на вашем компьютере'),
    form.people > 1 ? t('до {value0} человек', { value0: form.people }) : t('один человек'),
    form.days > 0 ? t('{value0} дней', { value0: form.days }) : t('без срока'),
  ];
  return (
    <p className="share-summary">
      {t('По этой ссылке: {value0}.', { value0: given.filter(Boolean).join(' · ') })}
    </p>
  );
}
