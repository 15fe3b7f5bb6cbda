import { readJson, tabStorage, tabStorageKeys } from '../../engine/deviceStorage';
import { SharingApi } from '../../engine/endpoints/sharing';
import { asNumber, asRecord, nonEmptyText } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import type { EngineState } from '../../shell/engineState/types';
import { showSharingToast } from '../SharingToastHost';

const DEMO_CLAIM_PREFIX = 'tolva_demo_claim_';

/** The token with which this tab proves to the engine that a demo belongs to it. */
interface DemoClaim {
  demo_session_id: string;
  claim_token: string;
  slug: string;
}

type PendingDemo = DemoClaim & { listingId: string };

/** Replaces the stored claim of an earlier demo of the same listing. */
export function saveDemoClaim(listingId: string, claim: DemoClaim): void {
  tabStorage.write(DEMO_CLAIM_PREFIX + listingId, JSON.stringify(claim));
}

/** Returns the demos of this tab that no account has claimed yet. */
export function pendingDemoClaims(): PendingDemo[] {
  return tabStorageKeys()
    .filter((key) => key.startsWith(DEMO_CLAIM_PREFIX))
    .flatMap((key) => {
      const claim = asRecord(readJson(tabStorage, key));
      const demoId = nonEmptyText(claim.demo_session_id);
      const token = nonEmptyText(claim.claim_token);
      // Skips an invalid record, so that the other demos can still be claimed.
      if (!demoId || !token) return [];
      return {
        listingId: key.slice(DEMO_CLAIM_PREFIX.length),
        demo_session_id: demoId,
        claim_token: token,
        slug: nonEmptyText(claim.slug) ?? '',
      };
    });
}

async function claimDemo({ listingId, demo_session_id, claim_token }: PendingDemo) {
  const response = await SharingApi.demoClaim(demo_session_id, claim_token);
  tabStorage.remove(DEMO_CLAIM_PREFIX + listingId);
  return asNumber(response.imported_messages);
}

/**
 * Moves the demos of this tab into the signed-in account. Failed ones stay stored for the next
 * attempt. Throws the first error if no message was moved.
 */
export async function claimDemos(engine: Pick<EngineState, 'refreshBots'>): Promise<void> {
  const results = await Promise.allSettled(pendingDemoClaims().map(claimDemo));
  const savedCount = results.reduce(
    (total, result) => total + (result.status === 'fulfilled' ? result.value : 0),
    0,
  );
  if (savedCount > 0) {
    showSharingToast(
      translate('Демо-чат сохранён в аккаунт: {value0} сообщ.', { value0: savedCount }),
    );
    await engine.refreshBots();
    return;
  }
  const failed = results.find((result) => result.status === 'rejected');
  if (failed) throw failed.reason;
}
