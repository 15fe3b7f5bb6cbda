import { type DeviceStorage, deviceStorage } from '../../../engine/deviceStorage';

const key = 'tolva-session-hint-v83';

/**
 * Whether the last known session of this device was signed in. It is available before the
 * engine's first response.
 */
export const hasSessionHint = (storage: DeviceStorage = deviceStorage) => storage.read(key) === '1';

export function setSessionHint(storage: DeviceStorage = deviceStorage): void {
  storage.write(key, '1');
}

export function clearSessionHint(storage: DeviceStorage = deviceStorage): void {
  storage.remove(key);
}
