import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { limitState } from '../limits';
import { formatLimit, limitPeriodText } from '../limitTexts';
import { shareFraction } from './share';
import { useShareDetails } from './useShareDetails';
import './SharedLimitMeter.css';

interface SharedLimitMeterProps {
  bot: Bot;
  place?: 'header' | 'menu' | 'profile';
}

/** How much the sponsor gives, and what of it is used. */
export function SharedLimitMeter({ bot, place = 'header' }: SharedLimitMeterProps) {
  const { t } = useI18n();
  const share = useShareDetails(bot);
  const text = formatLimit(share?.limit);
  if (!share?.limit || !text) return null;
  const { unit, cap, period, stopPct } = share.limit;
  // Of a bot that was only tried nothing is lent yet.
  if (unit === 'tokens' && cap === 0) return null;
  const fraction = shareFraction(share);
  const percent = fraction === null ? null : Math.round(fraction * 100);
  const spent = cap === null ? text : t('iux.limit_live', { value0: text });
  const further = [
    limitPeriodText(period),
    percent !== null && t('seq85.limit_aria', { value0: percent }),
    typeof stopPct === 'number' && t('seq85.card_stop', { value0: stopPct }),
  ];
  const about = [spent, ...(unit === 'tokens' ? further : [])].filter(Boolean).join(' · ');
  const state = limitState(fraction);
  return (
    <span
      className={`iux-limit iux-limit--${place} iux-limit--${state}`}
      role="status"
      aria-label={about}
      title={about}
      data-iux-limit={state}
      data-seq85-unit={unit}
    >
      {percent !== null && (
        <span className="iux-limit__bar" aria-hidden="true">
          <span style={{ width: `${percent}%` }} />
        </span>
      )}
      <span className="iux-limit__text">{text}</span>
    </span>
  );
}
