import { readJson, tabStorage, tabStorageKeys } from '../../engine/deviceStorage';
import { SharingApi } from '../../engine/endpoints/sharing';
import { asNumber, asRecord, nonEmptyText } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import type { EngineState } from '../../shell/engineState/types';
import { showSharingToast } from '../SharingToastHost';

const DEMO_CLAIM_PREFIX = 'tolva_demo_claim_';

/** Proves later that a demo was held in this tab. */
interface DemoClaim {
  demo_session_id: string;
  claim_token: string;
  slug: string;
}

type PendingDemo = DemoClaim & { listingId: string };

/** A new demo of the same listing takes the place of the one before. */
export function saveDemoClaim(listingId: string, claim: DemoClaim): void {
  tabStorage.write(DEMO_CLAIM_PREFIX + listingId, JSON.stringify(claim));
}

/** The demos of this tab that no account has yet. */
export function pendingDemoClaims(): PendingDemo[] {
  return tabStorageKeys()
    .filter((key) => key.startsWith(DEMO_CLAIM_PREFIX))
    .flatMap((key) => {
      const claim = asRecord(readJson(tabStorage, key));
      const demoId = nonEmptyText(claim.demo_session_id);
      const token = nonEmptyText(claim.claim_token);
      // One damaged record must not keep the others from their account.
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
  const answer = await SharingApi.demoClaim(demo_session_id, claim_token);
  tabStorage.remove(DEMO_CLAIM_PREFIX + listingId);
  return asNumber(answer.imported_messages);
}

/**
 * Moves the demos of this tab into the account that is signed in. What fails stays for the next
 * time; when nothing came, the first failure is thrown.
 */
export async function claimDemos(engine: Pick<EngineState, 'refreshBots'>): Promise<void> {
  const results = await Promise.allSettled(pendingDemoClaims().map(claimDemo));
  const sum = results.reduce(
    (total, result) => total + (result.status === 'fulfilled' ? result.value : 0),
    0,
  );
  if (sum > 0) {
    showSharingToast(translate('Демо-чат сохранён в аккаунт: {value0} сообщ.', { value0: sum }));
    await engine.refreshBots();
    return;
  }
  const failed = results.find((result) => result.status === 'rejected');
  if (failed) throw failed.reason;
}
