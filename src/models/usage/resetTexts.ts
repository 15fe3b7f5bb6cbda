/*
 * Turns reset times and usage errors from the engine into translated texts for the user.
 */
import { toMilliseconds } from '../../engine/resetTimeText';
import { formatDateTime } from '../../engine/storageFormat';
import { translate } from '../../i18n/translate';

/** Returns the date and time at which a limit resets. */
export function resetDateText(time: number | null): string {
  const date = time === null ? null : formatDateTime(toMilliseconds(time));
  return date
    ? translate('Сброс {value0}', { value0: date })
    : translate('Время сброса не сообщается');
}

export function planUsageErrorText(error: string): string {
  // The whole trimmed text must match. For 'Busy' there is no match, so the empty array leaves
  // `name` undefined and the error is returned unchanged.
  const [, name] = /^sign in again in\s+(.+)$/is.exec(error.trim()) ?? [];
  if (!name) return error;
  return translate('Войдите в {value0} ещё раз. Лимиты подписки не обновлены.', { value0: name });
}
