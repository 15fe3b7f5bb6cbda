import { useEffect, useState } from 'react';
import type { RawRecord } from '../../engine/records/coerce';
import { readLeases } from '../redeem/findRedeemedBot';

const none: RawRecord = Object.freeze({});

/** The lease of a bot, read again whenever `reason` changes; empty while there is none. */
export function useLease(botId: string | null, reason: string): RawRecord {
  const [found, setFound] = useState<{ botId: string; lease: RawRecord } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reason reads anew
  useEffect(() => {
    if (!botId) return;
    let isCurrent = true;
    const take = (lease: RawRecord = none) => isCurrent && setFound({ botId, lease });
    readLeases().then(
      (leases) => take(leases.find((lease) => lease.bot_id === botId)),
      () => take(),
    );
    return () => {
      isCurrent = false;
    };
  }, [botId, reason]);
  return found && found.botId === botId ? found.lease : none;
}
