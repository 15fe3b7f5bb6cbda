/*
 * Condenses the starter status into one small pill. An available status gives a text with the
 * remaining messages or the limit reached, plus a colour that depends on how little is left; the
 * phase `off` gives no pill. An unavailable status gives a paused pill for one particular reason
 * and nothing otherwise.
 */
import { MessageCircle, Pause } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { formatUsd, useStarterLimits } from './limits';
import {
  isExhausted,
  isStarterCostCapReached,
  type StarterAllowance,
  type StarterStatus,
  starterPhase,
} from './status';
import './StarterPill.css';

/** The pill is highlighted from this number of remaining messages. */
const LOW_LIMIT = 2;

function useRemainingText(status: StarterAllowance): string {
  const { t } = useI18n();
  const limits = useStarterLimits();
  const { tier, used, limit, remaining, costCapUsd } = status;
  // Handled first, so the cost cap and the daily count below concern only the other tiers.
  if (tier === 'anon') {
    const values = { value0: remaining, value1: limit || limits.anonLimit };
    return t('Starter: {value0}/{value1} осталось', values);
  }
  // Must precede the check for `complete`: with 60 of 100 messages used and the cap reached, the
  // pill would otherwise say complete next to 60/100.
  if (isStarterCostCapReached(status)) {
    return t('Starter: лимит {value0} исчерпан', { value0: formatUsd(costCapUsd) });
  }
  const value1 = limit || limits.accountLimit;
  if (starterPhase(status) === 'complete') {
    return t('Starter завершён · {value0}/{value1}', { value0: used, value1 });
  }
  return t('Starter: {value0}/{value1} осталось · {value2}/{value3} сегодня', {
    value0: remaining,
    value1,
    value2: status.dailyRemaining,
    value3: status.dailyLimit || limits.dailyLimit,
  });
}

function RemainingPill({ status }: { status: StarterAllowance }) {
  const text = useRemainingText(status);
  const { tier, remaining } = status;
  // Looks at the total and not at today's count: 2 of 20 left is highlighted, 3 is not.
  const low = remaining <= LOW_LIMIT ? 'is-low' : '';
  // Exhausted replaces low, because 0 remaining messages would meet both conditions.
  const tone = isExhausted(starterPhase(status)) ? 'is-exhausted' : low;
  return (
    <span
      className={`starter-pill83 ${tone}`.trim()}
      role="status"
      aria-label={text}
      data-starter-pill={tier}
      data-starter-remaining={remaining}
    >
      <MessageCircle aria-hidden="true" />
      {text}
    </span>
  );
}

/** Shows how many free messages are left. */
export function StarterPill({ status }: { status: StarterStatus }) {
  const { t } = useI18n();
  if (status.available)
    return starterPhase(status) === 'off' ? null : <RemainingPill status={status} />;
  // Other reasons show nothing, so the pill does not announce a pause where there is none.
  if (status.reason !== 'accounting_unavailable') return null;
  return (
    <span
      className="starter-pill83 is-paused"
      role="status"
      title={t('Starter временно недоступен. Ваши модели (BYO) работают как обычно.')}
      data-starter-pill="paused"
    >
      <Pause aria-hidden="true" />
      {t('Starter на паузе · BYO работает')}
    </span>
  );
}
