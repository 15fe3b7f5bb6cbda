import { type DeviceStorage, deviceStorage } from '../../../engine/deviceStorage';

const key = 'tolva-session-hint-v83';

/** Whether this device last saw a signed-in session: known before the first answer arrives. */
export const hasSessionHint = (storage: DeviceStorage = deviceStorage) => storage.read(key) === '1';

export function setSessionHint(storage: DeviceStorage = deviceStorage): void {
  storage.write(key, '1');
}

export function clearSessionHint(storage: DeviceStorage = deviceStorage): void {
  storage.remove(key);
}
