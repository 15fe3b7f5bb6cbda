import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asTrue, parseRecord } from '../../engine/records/coerce';
import { storedValue } from '../../engine/storedValue';

export type Platform = 'mac' | 'windows';

/**
 * Whether the owner wants a notice when subscriptions on Macs or Windows computers can pay for
 * guests.
 */
export const platformNotifications = storedValue<Record<Platform, boolean>>({
  key: 'tolva.seq94.notify.v1',
  initial: { mac: false, windows: false },
  read(text) {
    const { mac, windows } = parseRecord(text);
    return { mac: asTrue(mac), windows: asTrue(windows) };
  },
  write: JSON.stringify,
});

/** Informs the developers that the owner waits for this platform, once for each platform. */
export function requestPlatformNotification(platform: Platform): void {
  const requested = platformNotifications.read();
  if (requested[platform]) return;
  platformNotifications.set({ ...requested, [platform]: true });
  const text = `[notify-demand] share-bridge-${platform}`;
  void fetchEngineJson('/api/feedback', jsonInit('POST', { text, source: 'tolva-web-notify' }));
}
