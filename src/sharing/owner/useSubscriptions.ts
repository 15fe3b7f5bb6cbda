import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { readSubscriptions, type SponsorSubscription } from './subscriptions';

/** What the engine tells of the accounts that may pay for guests. Null until it has answered; an
 * empty list when it knows nothing. */
export function useSubscriptions(): SponsorSubscription[] | null {
  const [known, setKnown] = useState<SponsorSubscription[] | null>(null);
  useEffect(() => {
    let isCurrent = true;
    const take = (list: SponsorSubscription[]) => isCurrent && setKnown(list);
    SharingApi.sponsorSubscriptions().then(
      (answer) => take(readSubscriptions(answer)),
      () => take([]),
    );
    return () => {
      isCurrent = false;
    };
  }, []);
  return known;
}
