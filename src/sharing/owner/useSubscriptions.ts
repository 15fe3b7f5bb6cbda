import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances, withoutFreePool } from '../../engine/records/shareableInstances';
import type { SponsorSubscription } from '../../engine/records/subscription';
import { assumeSubscription } from './subscriptions';

/** The model accounts that can pay for guests. */
export interface PayingAccounts {
  subscriptions: SponsorSubscription[];
  /**
   * True if the engine could not report the states of the subscriptions, so that they are only
   * assumed.
   */
  isAssumed: boolean;
  isLoading: boolean;
}

export function useSubscriptions(instances: ProviderInstance[], isEnabled: boolean) {
  const [loaded, setLoaded] = useState<SponsorSubscription[] | null>(null);
  useEffect(() => {
    if (!isEnabled) return undefined;
    let isCurrent = true;
    const update = (list: SponsorSubscription[]) => isCurrent && setLoaded(list);
    SharingApi.sponsorSubscriptions().then(update, () => update([]));
    return () => {
      isCurrent = false;
    };
  }, [isEnabled]);
  const isAssumed = loaded?.length === 0;
  const payingAccounts: PayingAccounts = {
    subscriptions: isAssumed
      ? withoutFreePool(shareableInstances(instances)).map(assumeSubscription)
      : (loaded ?? []),
    isAssumed,
    isLoading: isEnabled && loaded === null,
  };
  return payingAccounts;
}
