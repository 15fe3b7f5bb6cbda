import { translate } from '../i18n/translate';

/** Some providers send times in seconds. */
export const toMilliseconds = (time: number): number => (time < 1e11 ? time * 1000 : time);

/** Returns null if the time is unknown or has passed. */
function timeUntilReset(time: number, now: number): string | null {
  const ms = toMilliseconds(time) - now;
  if (!(ms > 0) || ms === Number.POSITIVE_INFINITY) return null;
  const minutes = Math.max(1, Math.floor(ms / 60_000));
  const days = Math.floor(minutes / 1440);
  const hours = Math.floor((minutes % 1440) / 60);
  const rest = days === 0 ? minutes % 60 : 0;
  return [
    days > 0 && translate('{value0} дн', { value0: days }),
    hours > 0 && translate('{value0} ч', { value0: hours }),
    rest > 0 && translate('{value0} мин', { value0: rest }),
  ]
    .filter(Boolean)
    .join(' ');
}

/** Describes when a limit resets, as the remaining time. */
export function resetTimeText(time: number | null, now = Date.now()): string {
  if (time === null) return translate('Время сброса не сообщается');
  const left = timeUntilReset(time, now);
  if (left) return translate('Сброс через {value0}', { value0: left });
  return translate('Время сброса прошло — обновите данные');
}
