/*
 * Shows the day of a time as a line, worded relative to the current date.
 */
import { dateKey, formatDay } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';

export function DayLine({ at }: { at: number }) {
  // Follows a change of language.
  useI18n();
  return (
    <div className="message-day" data-find590-skip>
      <time dateTime={dateKey(new Date(at))}>{formatDay(at, Date.now())}</time>
    </div>
  );
}
