import { formatClock, formatMoment } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { formatDuration } from '../activity/turns/durations';

interface MessageTimeProps {
  at: number;
  workedMs?: number;
}

export function MessageTime({ at, workedMs }: MessageTimeProps) {
  const { t, language } = useI18n();
  const clock = formatClock(at);
  const dateTime = new Date(at).toISOString();
  if (workedMs === undefined) {
    return (
      <time className="message-time" dateTime={dateTime} title={formatMoment(at)}>
        {clock}
      </time>
    );
  }
  const moment = formatMoment(at);
  const text = t('Работал {value0} · {value1}', {
    value0: formatDuration(workedMs, language === 'ru'),
    value1: moment,
  });
  const [before, after] = text.split(moment);
  // The eye gets the time of day in place of the whole moment.
  return (
    <time className="message-time" dateTime={dateTime} title={text} data-worked-ms={workedMs}>
      {before}
      <span className="message-moment" data-clock={clock}>
        <span className="visually-hidden">{moment}</span>
      </span>
      {after}
    </time>
  );
}
