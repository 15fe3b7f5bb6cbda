import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances, withoutFreePool } from '../../engine/records/shareableInstances';
import type { SponsorSubscription } from '../../engine/records/subscription';
import { assumeSubscription } from './subscriptions';

/** The accounts that may pay for guests, and how they stand. */
export interface PayingAccounts {
  subscriptions: SponsorSubscription[];
  /** The engine could not say how they stand. */
  isAssumed: boolean;
  isLoading: boolean;
}

export function useSubscriptions(instances: ProviderInstance[], isEnabled: boolean) {
  const [known, setKnown] = useState<SponsorSubscription[] | null>(null);
  useEffect(() => {
    if (!isEnabled) return undefined;
    let isCurrent = true;
    const take = (list: SponsorSubscription[]) => isCurrent && setKnown(list);
    SharingApi.sponsorSubscriptions().then(take, () => take([]));
    return () => {
      isCurrent = false;
    };
  }, [isEnabled]);
  const isAssumed = known?.length === 0;
  const paying: PayingAccounts = {
    subscriptions: isAssumed
      ? withoutFreePool(shareableInstances(instances)).map(assumeSubscription)
      : (known ?? []),
    isAssumed,
    isLoading: isEnabled && known === null,
  };
  return paying;
}
