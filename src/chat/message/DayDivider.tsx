/*
 * Shows the day on which the following messages begin, in the current language.
 */
import { dateKey, formatDay } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { isUsableTime } from '../../i18n/isUsableTime';

export function DayDivider({ at }: { at: number }) {
  // Renders again when the language changes.
  useI18n();
  // A time of 0 or an unusable one gives no divider.
  if (at === 0 || !isUsableTime(at)) return null;
  return (
    <div className="message-day" data-find590-skip>
      <time dateTime={dateKey(new Date(at))}>{formatDay(at, Date.now())}</time>
    </div>
  );
}
