/*
 * Counts the recently seen devices and, among them, the computers other than the current device.
 */
import { deviceKind, isRecentDevice } from '../../../account/devices/deviceKind';
import type { Device } from '../../../engine/records/workspaceTypes';

export interface DeviceCounts {
  online: number;
  total: number;
  /** The number of computers that are online, without this device. */
  computersOnline: number;
}

export function countOnlineDevices(devices: Device[], now = Date.now()): DeviceCounts {
  // Both online counts start from this filtered list, so computersOnline can never exceed online.
  const online = devices.filter((device) => isRecentDevice(device, now));
  return {
    online: online.length,
    total: devices.length,
    computersOnline: online.filter((one) => !one.current && deviceKind(one) === 'computer').length,
  };
}
