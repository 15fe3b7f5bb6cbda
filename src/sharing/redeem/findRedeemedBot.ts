import { SharingApi } from '../../engine/endpoints/sharing';
import type { Invitation } from '../../engine/records/invitation';
import type { Lease } from '../../engine/records/lease';
import type { Redemption } from '../../engine/records/redemption';
import { keepLease, keepShare, readRedemption } from '../guest/keepShare';
import { addRentedBot } from '../rentedBots';
import { storedShare } from '../sharedBots';

const ATTEMPTS = 6;
const PAUSE_MS = 1500;

const isSame = (lease: Lease, { leaseId, grantId }: Redemption) =>
  (leaseId !== null && lease.id === leaseId) || (grantId !== null && lease.grantId === grantId);

/** Some engines make the bot a moment after they have taken the code. */
async function lookForBot(redemption: Redemption, invitation: Invitation): Promise<string | null> {
  const since = Date.now();
  const lease = (await SharingApi.leases()).find((one) => isSame(one, redemption));
  if (!lease?.botId) return null;
  const { botId } = lease;
  const share = readRedemption(redemption, invitation);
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
  redemption: Redemption,
  invitation: Invitation,
): Promise<string | null> {
  if (redemption.botId) return redemption.botId;
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    if (attempt > 0) await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    const found = await lookForBot(redemption, invitation).catch(() => null);
    if (found) return found;
  }
  return null;
}
