/*
 * Remembers for each platform whether the owner asked for a notice, and posts one feedback message
 * when a flag is first set. The stored flag is what prevents repeats.
 */
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asTrue, parseRecord } from '../../engine/records/coerce';
import { storedValue } from '../../engine/storedValue';

/** On which computers the owner waits for subscriptions that pay for guests. */

export type Platform = 'mac' | 'windows';

export const notifyWishes = storedValue<Record<Platform, boolean>>({
  key: 'tolva.seq94.notify.v1',
  initial: { mac: false, windows: false },
  read(text) {
    const { mac, windows } = parseRecord(text);
    return { mac: asTrue(mac), windows: asTrue(windows) };
  },
  write: JSON.stringify,
});

/** Tells the makers once. */
export function wishNotice(platform: Platform): void {
  const wishes = notifyWishes.read();
  if (wishes[platform]) return;
  // Set before the request, whose result is not awaited, so a second click sends nothing even
  // while the first request is running.
  notifyWishes.set({ ...wishes, [platform]: true });
  const text = `[notify-demand] share-bridge-${platform}`;
  void fetchEngineJson('/api/feedback', jsonInit('POST', { text, source: 'tolva-web-notify' }));
}
