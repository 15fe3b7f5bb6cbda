import type { UpdateStatus } from '../../engine/records/updates';
import { translate } from '../../i18n/translate';

/** Whether there is something newer, in one line that claims no more than is known. */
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
