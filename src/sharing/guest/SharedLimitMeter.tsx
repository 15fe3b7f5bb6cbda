/*
 * Shows the limit of a shared bot as short text with an optional bar, and puts a longer
 * description in the title and the aria label. The share comes from useShareDetails; the used
 * fraction taken from it sets both the bar width and the state class. Nothing is rendered without
 * a share, a limit or a text for it.
 */
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { limitState } from '../limits';
import { formatLimit, limitPeriodText } from '../limitTexts';
import { getUsedFraction } from './shareDetails';
import { useShareDetails } from './useShareDetails';
import './SharedLimitMeter.css';

interface SharedLimitMeterProps {
  bot: Bot;
  place?: 'header' | 'menu' | 'profile';
}

/** The limit that the sponsor has set, and how much of it is used. */
export function SharedLimitMeter({ bot, place = 'header' }: SharedLimitMeterProps) {
  const { t } = useI18n();
  const share = useShareDetails(bot);
  const text = formatLimit(share?.limit);
  if (!share?.limit || !text) return null;
  const { unit, cap, period, stopPct } = share.limit;
  // A public demo bot that was not lent reports a limit of 0 tokens. There is nothing to show for
  // it.
  if (unit === 'tokens' && cap === 0) return null;
  const fraction = getUsedFraction(share);
  // Null stays null instead of becoming 0, because 0 is a real value that draws an empty bar. A
  // fraction of 0.256 gives 26.
  const percent = fraction === null ? null : Math.round(fraction * 100);
  const spent = cap === null ? text : t('iux.limit_live', { value0: text });
  const details = [
    limitPeriodText(period),
    percent !== null && t('seq85.limit_aria', { value0: percent }),
    typeof stopPct === 'number' && t('seq85.card_stop', { value0: stopPct }),
  ];
  // Only token limits get the period, the percentage and the stop threshold. The filter drops
  // false and empty parts, so no stray separator is left between the others.
  const description = [spent, ...(unit === 'tokens' ? details : [])].filter(Boolean).join(' · ');
  const state = limitState(fraction);
  return (
    <span
      className={`iux-limit iux-limit--${place} iux-limit--${state}`}
      role="status"
      aria-label={description}
      title={description}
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
