import type { Device } from '../../engine/records/workspaceTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { translate } from '../../i18n/translate';
import { deviceKind, isRecentDevice } from './deviceKind';

export function deviceStatusLine(device: Device, now = Date.now()): string {
  if (device.current) return translate('Это устройство');
  const kind = translate(deviceKind(device) === 'phone' ? 'Телефон' : 'Компьютер');
  const seen = isRecentDevice(device, now)
    ? translate('В сети')
    : translate('Был в сети {value0}', { value0: formatDateTime(device.lastSeenAt) ?? '—' });
  return `${kind} · ${seen}`;
}

export const accessText = ({ scopes }: Device): string =>
  translate(scopes.includes('admin') ? 'Полный доступ' : 'Чат и подтверждения');

/** Whether this page may answer for another device: it is itself known to be the owner's, and has
 * full rights. The owner at the engine's computer stands in no list. */
export function mayAnswerForOthers(devices: Device[]): boolean {
  const own = devices.find(({ current }) => current);
  return !own || (!own.isNew && own.scopes.includes('admin'));
}

/** Whether the owner still has to say that this device is theirs. Until then it sets up no way in. */
export const awaitsConfirmation = (devices: Device[]): boolean =>
  devices.some(({ current, trustedAt }) => current && trustedAt === null);

/** Which tab opens first. */
export const defaultDevicesTab = (place: {
  phone: boolean;
  cloud: boolean;
  desktopApp: boolean;
}): 'phone' | 'computer' => (Object.values(place).some(Boolean) ? 'computer' : 'phone');
