import { deviceStorage } from '../../engine/deviceStorage';
import { parseRecord } from '../../engine/records/coerce';
import { feedTimeMs } from './feed';

const KEY = 'tolva-473-partner-impression-v1';
const LOCK = 'tolva-473-partner-impression';
const INTERVAL_MS = 7 * 24 * 3600_000;

function claim(cardId: string, now: number): boolean {
  const last = feedTimeMs(parseRecord(deviceStorage.read(KEY) ?? '').shownAt, 0);
  if (last <= now && now - last < INTERVAL_MS) return false;
  return deviceStorage.write(KEY, JSON.stringify({ cardId, shownAt: now }));
}

/** Whether this card of a partner may be shown: one in seven days, counted over all windows. */
export async function claimPartnerImpression(cardId: string, now = Date.now()): Promise<boolean> {
  if (!navigator.locks) return claim(cardId, now);
  return navigator.locks.request(LOCK, () => claim(cardId, now));
}
