import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { SponsorSubscription } from '../../engine/records/subscription';

/** What the engine tells of the accounts that may pay for guests. Null until it has answered; an
 * empty list when it knows nothing. */
export function useSubscriptions(): SponsorSubscription[] | null {
  const [known, setKnown] = useState<SponsorSubscription[] | null>(null);
  useEffect(() => {
    let isCurrent = true;
    const take = (list: SponsorSubscription[]) => isCurrent && setKnown(list);
    SharingApi.sponsorSubscriptions().then(take, () => take([]));
    return () => {
      isCurrent = false;
    };
  }, []);
  return known;
}
