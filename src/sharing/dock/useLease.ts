import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { type Lease, normalizeLease } from '../../engine/records/lease';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { keepLease } from '../guest/keepShare';

const none = normalizeLease({});

interface KnownLease {
  /** Empty while there is none. */
  lease: Lease;
  /** False while the engine is asked what it says since `reason` has changed. */
  isCurrent: boolean;
}

/** The lease of a bot, read again whenever `reason` changes. */
export function useLease(botId: string | null, reason: string): KnownLease {
  const { engine } = useWorkspace();
  const [found, setFound] = useState<{ botId: string; reason: string; lease: Lease } | null>(null);
  useEffect(() => {
    if (!botId) return;
    let isCurrent = true;
    const take = (lease: Lease) => isCurrent && setFound({ botId, reason, lease });
    SharingApi.leases().then(
      (leases) => {
        const lease = leases.find((one) => one.botId === botId) ?? none;
        // All other screens of the bot show the same amounts.
        keepLease(lease, engine.get().allBots);
        take(lease);
      },
      () => take(none),
    );
    return () => {
      isCurrent = false;
    };
  }, [botId, reason, engine]);
  if (found?.botId !== botId) return { lease: none, isCurrent: false };
  return { lease: found.lease, isCurrent: found.reason === reason };
}
