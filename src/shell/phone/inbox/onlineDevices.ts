import type { Device } from '../../../engine/records/workspaceTypes';

export const RECENT_DEVICE_WINDOW_MS = 10 * 60_000;

export const isRecentDevice = (
  { current, lastSeenAt }: Pick<Device, 'current' | 'lastSeenAt'>,
  now = Date.now(),
): boolean => current || now - lastSeenAt <= RECENT_DEVICE_WINDOW_MS;

export function deviceKind({ os = '', platform = '', label }: Partial<Device>) {
  return /android|iphone|ipad|ios|mobile/i.test(`${os} ${platform} ${label ?? ''}`)
    ? 'phone'
    : 'computer';
}

export interface DeviceCounts {
  online: number;
  total: number;
  /** Besides this device. */
  computersOnline: number;
}

export function countOnlineDevices(devices: Device[], now = Date.now()): DeviceCounts {
  const online = devices.filter((device) => isRecentDevice(device, now));
  return {
    online: online.length,
    total: devices.length,
    computersOnline: online.filter((one) => !one.current && deviceKind(one) === 'computer').length,
  };
}
