import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { type Lease, normalizeLease } from '../../engine/records/lease';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { saveLease } from '../guest/saveShare';

const emptyLease = normalizeLease({});

interface LeaseState {
  /** An empty lease if the bot has none. */
  lease: Lease;
  /** False while the lease is being reloaded after `reason` has changed. */
  isCurrent: boolean;
}

/** Loads the lease of a bot, and reloads it whenever `reason` changes. */
export function useLease(botId: string | null, reason: string): LeaseState {
  const { engine } = useWorkspace();
  const [loaded, setLoaded] = useState<{ botId: string; reason: string; lease: Lease } | null>(
    null,
  );
  useEffect(() => {
    if (!botId) return;
    let isCurrent = true;
    const update = (lease: Lease) => isCurrent && setLoaded({ botId, reason, lease });
    SharingApi.leases().then(
      (leases) => {
        const lease = leases.find((one) => one.botId === botId) ?? emptyLease;
        // Other screens read the amounts from the stored share.
        saveLease(lease, engine.get().allBots);
        update(lease);
      },
      () => update(emptyLease),
    );
    return () => {
      isCurrent = false;
    };
  }, [botId, reason, engine]);
  if (loaded?.botId !== botId) return { lease: emptyLease, isCurrent: false };
  return { lease: loaded.lease, isCurrent: loaded.reason === reason };
}
