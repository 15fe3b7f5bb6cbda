import { useEffect, useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import { getMemoryListing, type MemoryListing } from '../../engine/endpoints/memory';
import { translate } from '../../i18n/translate';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { reasonIn } from './saveErrorText';

/** Which notes a bot has. A later failure leaves the last list in its place. */
export function useMemoryListing(botId: string) {
  const { api } = useWorkspace().engine;
  const [listing, setListing] = useState<MemoryListing | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [round, setRound] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each round reads it anew
  useEffect(() => {
    let isCurrent = true;
    void offlineAsFailure(getMemoryListing(api, botId)).then((result) => {
      if (!isCurrent) return;
      if (result.ok) setListing(result.value);
      const value0 = result.ok ? '' : reasonIn(result.error);
      setError(result.ok ? null : translate('Память недоступна: {value0}', { value0 }));
    });
    return () => {
      isCurrent = false;
    };
  }, [api, botId, round]);

  return { listing, error, reload: () => setRound((last) => last + 1) };
}
