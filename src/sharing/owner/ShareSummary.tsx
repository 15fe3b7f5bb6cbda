import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { limitPeriodText, tokensText } from '../limitTexts';
import { formatDollars } from './inviteRows';
import { isSealed } from './shareForm';
import type { SheetPartProps } from './sharePlan';

function describeLimit({ limit }: SheetPartProps['plan']): string | null {
  if (!limit) return null;
  const { cap_amount: amount, cap_unit: unit, cap_period: period } = limit;
  if (amount === null) return translate('без лимита');
  const most = unit === 'tokens' ? tokensText(amount) : formatDollars(amount);
  return `${most} ${limitPeriodText(period)}`;
}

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
    describeLimit(plan),
    form.people > 1 ? t('до {value0} человек', { value0: form.people }) : t('один человек'),
    form.days > 0 ? t('{value0} дней', { value0: form.days }) : t('без срока'),
  ];
  return (
    <p className="share-summary">
      {t('По этой ссылке: {value0}.', { value0: given.filter(Boolean).join(' · ') })}
    </p>
  );
}
