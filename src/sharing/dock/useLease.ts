import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { type Lease, normalizeLease } from '../../engine/records/lease';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { keepLease } from '../guest/keepShare';

const none = normalizeLease({});

/** The lease of a bot, read again whenever `reason` changes; empty while there is none. */
export function useLease(botId: string | null, reason: string): Lease {
  const { engine } = useWorkspace();
  const [found, setFound] = useState<{ botId: string; lease: Lease } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reason reads anew
  useEffect(() => {
    if (!botId) return;
    let isCurrent = true;
    const take = (lease: Lease) => isCurrent && setFound({ botId, lease });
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
  }, [botId, reason]);
  return found && found.botId === botId ? found.lease : none;
}
