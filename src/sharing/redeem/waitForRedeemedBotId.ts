import { SharingApi } from '../../engine/endpoints/sharing';
import type { Invitation } from '../../engine/records/invitation';
import type { Lease } from '../../engine/records/lease';
import type { Redemption } from '../../engine/records/redemption';
import { saveLease, saveShare, toStoredShare } from '../guest/saveShare';
import { addRentedBot } from '../rentedBots';
import { getStoredShare } from '../sharedBots';

const ATTEMPTS = 6;
const RETRY_DELAY_MS = 1500;

const matchesRedemption = (lease: Lease, { leaseId, grantId }: Redemption) =>
  (leaseId !== null && lease.id === leaseId) || (grantId !== null && lease.grantId === grantId);

/**
 * Finds the bot that belongs to a redeemed code. Returns null if it does not exist yet, because
 * some engines create it shortly after they have accepted the code.
 */
async function findRedeemedBotId(
  redemption: Redemption,
  invitation: Invitation,
): Promise<string | null> {
  const startedAt = Date.now();
  const lease = (await SharingApi.leases()).find((one) => matchesRedemption(one, redemption));
  if (!lease?.botId) return null;
  const { botId } = lease;
  const share = toStoredShare(redemption, invitation);
  const { grantId, switchedAt = 0 } = getStoredShare(botId);
  // Another code may have been redeemed for the same bot meanwhile. Its share must not be
  // overwritten.
  if (grantId === share.grantId || switchedAt < startedAt) {
    addRentedBot(botId);
    saveShare(botId, share);
    saveLease(lease, []);
  }
  return botId;
}

/**
 * Waits for the bot that a redeemed code creates. Resolves to null if it does not appear within a
 * few seconds.
 */
export async function waitForRedeemedBotId(
  redemption: Redemption,
  invitation: Invitation,
): Promise<string | null> {
  if (redemption.botId) return redemption.botId;
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    if (attempt > 0) await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    const found = await findRedeemedBotId(redemption, invitation).catch(() => null);
    if (found) return found;
  }
  return null;
}
