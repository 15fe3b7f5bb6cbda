/*
 * Shows when a message was written and, if workedMs is given, how long the work took.
 */
import { formatDateAndTime, formatTimeOfDay } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { isUsableTime } from '../../i18n/isUsableTime';
import { formatDuration } from '../activity/turnActivity/durations';

interface MessageTimeProps {
  at: number;
  workedMs?: number;
}

export function MessageTime({ at, workedMs }: MessageTimeProps) {
  const { t, language } = useI18n();
  // Has to come before toISOString, which throws a RangeError for a date out of range.
  if (at === 0 || !isUsableTime(at)) return null;
  const dateTime = new Date(at).toISOString();
  // Compares with undefined, so a duration of 0 still gets the longer text with the full date.
  if (workedMs === undefined) {
    return (
      <time className="message-time" dateTime={dateTime} title={formatDateAndTime(at)}>
        {formatTimeOfDay(at)}
      </time>
    );
  }
  const text = t('Работал {value0} · {value1}', {
    value0: formatDuration(workedMs, language === 'ru'),
    value1: formatDateAndTime(at),
  });
  return (
    <time className="message-time" dateTime={dateTime} title={text} data-worked-ms={workedMs}>
      {text}
    </time>
  );
}
