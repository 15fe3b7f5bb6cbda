import { SharingApi } from '../../engine/endpoints/sharing';
import { collect, isRecord, nonEmptyText, type RawRecord } from '../../engine/records/coerce';
import { keepLease, keepShare, readRedemption } from '../guest/keepShare';
import { storedShare } from '../guest/share';
import { addRentedBot } from '../rentedBots';

const ATTEMPTS = 6;
const PAUSE_MS = 1500;

export const readLeases = async (): Promise<RawRecord[]> =>
  collect((await SharingApi.leases()).items, (item) => (isRecord(item) ? item : null));

const isSame = (lease: RawRecord, redemption: RawRecord) =>
  ['lease_id', 'grant_id'].some((id) => redemption[id] && lease[id] === redemption[id]);

/** Some engines make the bot a moment after they have taken the code. */
async function lookForBot(redemption: RawRecord, preview: RawRecord): Promise<string | null> {
  const since = Date.now();
  const lease = (await readLeases()).find((one) => isSame(one, redemption));
  const botId = nonEmptyText(lease?.bot_id);
  if (!lease || !botId) return null;
  const share = readRedemption(redemption, preview);
  const { grantId, switchedAt = 0 } = storedShare(botId);
  // Another code may have been redeemed for the same bot meanwhile.
  if (grantId === share.grantId || switchedAt < since) {
    addRentedBot(botId);
    keepShare(botId, share);
    keepLease(lease, []);
  }
  return botId;
}

/** The guest's own bot that a redemption has made; null when it does not appear within seconds. */
export async function waitForRedeemedBotId(
  redemption: RawRecord,
  preview: RawRecord,
): Promise<string | null> {
  const told = nonEmptyText(redemption.redeemer_bot_id);
  if (told) return told;
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    if (attempt > 0) await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    const found = await lookForBot(redemption, preview).catch(() => null);
    if (found) return found;
  }
  return null;
}
