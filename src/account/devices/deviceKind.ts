/*
 * Derives from a device record whether it was active lately and whether it is a phone.
 */
import type { Device } from '../../engine/records/workspaceTypes';

export const RECENT_DEVICE_WINDOW_MS = 10 * 60_000;

/**
 * The current device counts as recent whatever its time; exactly 10 minutes ago still counts.
 */
export const isRecentDevice = (
  { current, lastSeenAt }: Pick<Device, 'current' | 'lastSeenAt'>,
  now = Date.now(),
): boolean => current || now - lastSeenAt <= RECENT_DEVICE_WINDOW_MS;

export const deviceKind = ({ os = '', platform = '', label = '' }: Partial<Device>) =>
  /android|iphone|ipad|ios|mobile/i.test(`${os} ${platform} ${label}`) ? 'phone' : 'computer';
