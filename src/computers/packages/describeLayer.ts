import type { PackageLayerId } from '../../engine/computers/builtinPackages';
import { translate } from '../../i18n/translate';
import type { ComputerRecord } from '../shared/computerRecord';
import {
  homeIpAvailable,
  type PackageLayer,
  type PackageLayerStatus,
  type PackageStatus,
} from './packageRecords';

export const formatLayerName = (id: PackageLayerId): string =>
  ({
    tailscale_exit: translate('Твой домашний IP'),
    human_handoff: translate('Помощь с телефона за 5 секунд'),
    chrome_profile: translate('Браузер помнит входы'),
    finops_guard: translate('Защита от перерасхода'),
    shared_folder: translate('Общая папка'),
    snapshots: translate('Копия каждый день, хранится 7 дней'),
  })[id];

const formatLayerStatus = (status: PackageLayerStatus): string =>
  ({
    ready: translate('Готово'),
    applying: translate('Настраиваем…'),
    pending: translate('В очереди'),
    off: translate('Выключено'),
    error: translate('Не получилось'),
  })[status];

/**
 * Returns the status and the text for one part of a package. The use of the user's home IP
 * address is optional, so it counts as off until the user enables it.
 */
export function describeLayer(
  { id, status }: PackageLayer,
  { tier, networkMode }: Pick<PackageStatus, 'tier' | 'networkMode'>,
  computer: Pick<ComputerRecord, 'type'>,
): { status: PackageLayerStatus; text: string } {
  if (id === 'tailscale_exit') {
    if (!homeIpAvailable(computer, tier)) {
      return { status: 'off', text: translate('Недоступно на этом компьютере') };
    }
    if (status === 'off' || (status === 'ready' && networkMode === 'server_ip')) {
      return { status: 'off', text: translate('Можно включить') };
    }
  }
  return { status, text: formatLayerStatus(status) };
}
