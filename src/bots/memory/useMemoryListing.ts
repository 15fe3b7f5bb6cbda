/*
 * Keeps a bot's note listing and the error of its last load side by side, so that a failed reload
 * can show a message above a list that is still usable. Calling `reload` raises a counter, which
 * runs the effect again.
 */
import { useEffect, useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import { getMemoryListing, type MemoryListing } from '../../engine/endpoints/memory';
import { translate } from '../../i18n/translate';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { shortenReason } from './memorySaveErrorText';

/** Loads the list of a bot's notes. The last list stays if a reload fails. */
export function useMemoryListing(botId: string) {
  const { api } = useWorkspace().engine;
  const [listing, setListing] = useState<MemoryListing | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [reloadCount, setReloadCount] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `reloadCount` loads again
  useEffect(() => {
    // Prevents a slow answer for a previous bot from replacing the current list.
    let isCurrent = true;
    void offlineAsFailure(getMemoryListing(api, botId)).then((result) => {
      if (!isCurrent) return;
      if (result.ok) setListing(result.value);
      // The empty value is never shown, since a successful load sets the error to null.
      const value0 = result.ok ? '' : shortenReason(result.error);
      setError(result.ok ? null : translate('Память недоступна: {value0}', { value0 }));
    });
    return () => {
      isCurrent = false;
    };
  }, [api, botId, reloadCount]);

  return { listing, error, reload: () => setReloadCount((count) => count + 1) };
}
