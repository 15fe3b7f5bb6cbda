import type { UpdateStatus } from '../../engine/records/updates';
import { translate } from '../../i18n/translate';

/**
 * Summarizes the update status in one line. If the status is unknown, it does not claim that the
 * version is current.
 */
export function updateStatusText(
  { updateAvailable, latestVersion, phase }: UpdateStatus,
  namesLatest = true,
): string {
  if (updateAvailable && latestVersion) {
    return translate('Доступна версия {value0}', { value0: latestVersion });
  }
  if (phase === 'current') return translate('У вас последняя версия');
  return latestVersion && namesLatest
    ? translate('Последняя версия: {value0}', { value0: latestVersion })
    : translate('Состояние обновлений пока неизвестно');
}
