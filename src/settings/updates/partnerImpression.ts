import { deviceStorage } from '../../engine/deviceStorage';
import { parseRecord } from '../../engine/records/coerce';
import { feedTimeMs } from './feed';

const STORAGE_KEY = 'tolva-473-partner-impression-v1';
const LOCK_NAME = 'tolva-473-partner-impression';
const INTERVAL_MS = 7 * 24 * 3600_000;

function claim(cardId: string, now: number): boolean {
  const last = feedTimeMs(parseRecord(deviceStorage.read(STORAGE_KEY) ?? '').shownAt, 0);
  if (last <= now && now - last < INTERVAL_MS) return false;
  return deviceStorage.write(STORAGE_KEY, JSON.stringify({ cardId, shownAt: now }));
}

/**
 * Whether the news card of a partner may be shown. Only one is allowed in seven days, across all
 * windows.
 */
export async function claimPartnerImpression(cardId: string, now = Date.now()): Promise<boolean> {
  if (!navigator.locks) return claim(cardId, now);
  return navigator.locks.request(LOCK_NAME, () => claim(cardId, now));
}
