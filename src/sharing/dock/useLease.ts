import { useEffect, useState } from 'react';
import type { RawRecord } from '../../engine/records/coerce';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { keepLease } from '../guest/keepShare';
import { readLeases } from '../redeem/findRedeemedBot';

const none: RawRecord = Object.freeze({});

/** The lease of a bot, read again whenever `reason` changes; empty while there is none. */
export function useLease(botId: string | null, reason: string): RawRecord {
  const { engine } = useWorkspace();
  const [found, setFound] = useState<{ botId: string; lease: RawRecord } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reason reads anew
  useEffect(() => {
    if (!botId) return;
    let isCurrent = true;
    const take = (lease: RawRecord) => isCurrent && setFound({ botId, lease });
    readLeases().then(
      (leases) => {
        const lease = leases.find((one) => one.bot_id === botId) ?? none;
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
