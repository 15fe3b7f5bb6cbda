/*
 * Builds the one-line summary from form and plan. Parts that do not apply become false or null and
 * are dropped before the rest is joined. History and limit come from the plan, which has already
 * adjusted them to the form.
 */
import { translate } from '../../i18n/translate';
import { formatTokenAmount, limitPeriodText } from '../limitTexts';
import type { HistoryScope } from '../shareSettings';
import { formatDollars } from './inviteRows';
import { isSealed, type ShareForm } from './shareForm';
import type { SharePlan } from './sharePlan';

const historyTexts: Record<HistoryScope, string> = {
  full_history: 'вся ваша переписка с ботом',
  recent_50: 'последние 50 сообщений',
  profile_only: 'ни одного вашего чата',
  fresh_only: 'ни одного вашего чата',
};

function describeLimit(limit: SharePlan['limit']): string | null {
  // The typed amount is invalid, so the summary leaves out the limit.
  if (!limit) return null;
  const { cap_amount: amount, cap_unit: unit, cap_period: period } = limit;
  // Compares with null, because an amount of 0 is a real limit and not the lack of one.
  if (amount === null) return translate('без лимита');
  const maxAmount = unit === 'tokens' ? formatTokenAmount(amount) : formatDollars(amount);
  return `${maxAmount} ${limitPeriodText(period)}`;
}

/** Describes in one line what a link shares. The chat history comes first. */
export function summarizeShare(
  form: Pick<ShareForm, 'preset' | 'hasKnowledge' | 'sharesComputer' | 'people' | 'days'>,
  { history, limit }: Pick<SharePlan, 'history' | 'limit'>,
): string {
  // A sealed share never mentions knowledge or the computer, even if their switches are still on
  // in the form.
  const isOpen = !isSealed(form);
  const parts = [
    translate(historyTexts[history]),
    form.hasKnowledge && isOpen && translate('то, что бот помнит и умеет'),
    form.sharesComputer && isOpen && translate('доступ к компьютеру'),
    describeLimit(limit),
    form.people > 1
      ? translate('до {value0} человек', { value0: form.people })
      : translate('один человек'),
    form.days > 0 ? translate('{value0} дней', { value0: form.days }) : translate('без срока'),
  ];
  return parts.filter(Boolean).join(' · ');
}
