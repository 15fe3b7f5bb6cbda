import { formatDateTime } from '../../engine/storageFormat';
import { translate } from '../../i18n/translate';

type Time = number | null;

/** Providers tell some times in seconds. */
const inMilliseconds = (time: number): number => (time < 1e11 ? time * 1000 : time);

/** How long it still takes; nothing for a time that is unknown or over. */
function timeUntilReset(time: Time, now = Date.now()): string | null {
  if (time === null || !Number.isFinite(time)) return null;
  const ms = inMilliseconds(time) - now;
  if (ms <= 0) return null;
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

const notTold = () => translate('Время сброса не сообщается');

export function resetTimeText(time: Time, now = Date.now()): string {
  if (time === null) return notTold();
  const left = timeUntilReset(time, now);
  if (left) return translate('Сброс через {value0}', { value0: left });
  return translate('Время сброса прошло — обновите данные');
}

/** The same as a day and a time. */
export function resetDateText(time: Time): string {
  const date = time === null ? null : formatDateTime(inMilliseconds(time));
  return date ? translate('Сброс {value0}', { value0: date }) : notTold();
}

export function planUsageErrorText(error: string): string {
  const [, name] = /^sign in again in\s+(.+)$/is.exec(error.trim()) ?? [];
  if (!name) return error;
  return translate('Войдите в {value0} ещё раз. Окна подписки не обновлены.', { value0: name });
}
