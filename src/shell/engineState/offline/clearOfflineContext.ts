/*
 * Removes the stored offline context, using the key that offlineContext.ts reads and writes.
 */
import type { DeviceStorage } from '../../../engine/deviceStorage';

export const offlineContextKey = 'tolva-offline-context-v1';

export function clearOfflineContext(storage: DeviceStorage): void {
  storage.remove(offlineContextKey);
}
