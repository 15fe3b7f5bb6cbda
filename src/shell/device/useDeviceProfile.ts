/*
 * Gives components the current device profile and the override setter, and renders them again when
 * the profile changes. Without a browser window the default profile is used.
 */
import { useMemo, useSyncExternalStore } from 'react';
import { currentDeviceProfile, setSurfaceOverride, subscribeDeviceProfile } from './currentDevice';
import { DEFAULT_DEVICE_PROFILE, type DeviceProfile, type SurfaceOverride } from './deviceProfile';

export function useDeviceProfile(): DeviceProfile & {
  setOverride: (override: SurfaceOverride) => void;
} {
  const profile = useSyncExternalStore(
    subscribeDeviceProfile,
    currentDeviceProfile,
    () => DEFAULT_DEVICE_PROFILE,
  );
  // The result stays the same object until the profile changes, so it can serve as a hook
  // dependency.
  return useMemo(() => ({ ...profile, setOverride: setSurfaceOverride }), [profile]);
}
