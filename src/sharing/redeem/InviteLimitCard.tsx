/*
 * Shows the spending or token limit of a shared bot as a cap, a progress bar, the used amount and
 * the stop percentage. Each part appears only if its value is known, and the card disappears if
 * the cap text, the fraction and the stop percentage are all missing.
 */
import { isNumber } from '../../engine/records/coerce';
import type { LimitRecord } from '../../engine/records/limit';
import { useI18n } from '../../i18n/I18nProvider';
import { limitFraction, limitState } from '../limits';
import { formatTokens, limitPeriodText, limitUsdText, tokenLimitLabel } from '../limitTexts';
import './InviteLimitCard.css';

interface InviteLimitCardProps {
  limit: LimitRecord | undefined;
  place: 'invite' | 'connected';
}

/** Formats the limit without the used amount. */
function formatCap(limit: LimitRecord, t: (key: string) => string): string | null {
  // A ready label wins over the cap. A null cap means unlimited for usd but gives no text for
  // other units, and an undefined cap gives no text at all. A usd cap of 5 becomes "$5".
  const { unit, cap } = limit;
  const label = tokenLimitLabel(limit);
  if (label) return label;
  if (cap === null) return unit === 'usd' ? t('iux.unlimited') : null;
  if (cap === undefined) return null;
  return unit === 'usd' ? `$${cap}` : `${formatTokens(cap)} ${t('seq85.tokens_word')}`;
}

export function InviteLimitCard({ limit, place }: InviteLimitCardProps) {
  const { t } = useI18n();
  if (!limit) return null;
  const { unit, cap, used, stopPct, label } = limit;
  const text = formatCap(limit, t);
  const fraction = limitFraction(limit);
  // A used amount alone does not keep the card visible.
  if (!text && fraction === null && !isNumber(stopPct)) return null;
  const period = cap === null ? null : limitPeriodText(limit.period);
  // A label prevents the free text, because it replaces the cap of 0 in the output.
  const isFree = unit === 'usd' && cap === 0 && !label;
  // Rounds to whole percent, so a fraction of 0.426 fills the bar to 43 of 100.
  const percent = fraction === null ? null : Math.round(fraction * 100);
  const amount = unit === 'usd' ? limitUsdText : formatTokens;
  const word = unit === 'usd' ? '' : ` ${t('seq85.tokens_word')}`;
  // Called only when text is set, so the empty fallbacks below never reach the screen.
  const line = () => {
    if (isFree) return t('iux.free_start');
    if (!period) return t('seq85.card_limit', { value0: text ?? '' });
    return t('seq85.card_limit_period', { value0: text ?? '', value1: period });
  };
  return (
    <div
      className={`seq85-limit seq85-limit--${place}`}
      data-seq85-invite-limit={unit}
      data-seq85-place={place}
    >
      {text && <strong data-seq85-limit-label="">{line()}</strong>}
      {percent !== null && (
        <progress
          className={`iux-limit--${limitState(fraction)}`}
          max={100}
          value={percent}
          aria-label={t('seq85.limit_aria', { value0: percent })}
          data-seq85-limit-bar={percent}
        />
      )}
      {isNumber(used) && used >= 0 && (
        <span data-seq85-limit-used="">
          {t('seq85.card_used', { value0: `${amount(used)}${word}` })}
        </span>
      )}
      {isNumber(stopPct) && (
        <span data-seq85-limit-stop="">{t('seq85.card_stop', { value0: stopPct })}</span>
      )}
    </div>
  );
}
