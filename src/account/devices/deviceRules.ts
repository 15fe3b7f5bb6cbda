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

/**
 * Whether this device may confirm others: it is confirmed itself and has full access. The owner
 * on the engine's own computer is not in the list.
 */
export function canConfirmDevices(devices: Device[]): boolean {
  const own = devices.find(({ current }) => current);
  return !own || (!own.isNew && own.scopes.includes('admin'));
}

/**
 * Whether the owner still has to confirm this device. Until then it cannot add a sign-in method.
 */
export const needsConfirmation = (devices: Device[]): boolean =>
  devices.some(({ current, trustedAt }) => current && trustedAt === null);

export const defaultDevicesTab = (place: {
  phone: boolean;
  cloud: boolean;
  desktopApp: boolean;
}): 'phone' | 'computer' => (Object.values(place).some(Boolean) ? 'computer' : 'phone');
