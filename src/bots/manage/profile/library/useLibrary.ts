/*
 * Loads the library listing and reloads it when the engine API, the bot or the attempt changes.
 * During a reload the previous listing or error stays in place with `isLoading` set; a failure
 * then replaces the listing with null.
 */
import { useCallback, useEffect, useState } from 'react';
import { getAllLibrary } from '../../../../engine/endpoints/library';
import { engineErrorText } from '../../../../engine/errorTexts';
import type { LibraryListing } from '../../../../engine/records/workspaceTypes';
import { useWorkspace } from '../../../../shell/screens/useWorkspace';

interface Loaded {
  library: LibraryListing | null;
  error: string | null;
  isLoading: boolean;
}

/** What all bots made, or one of them. */
export function useLibrary(botId: string) {
  const { api } = useWorkspace().engine;
  const [attempt, setAttempt] = useState(0);
  const [loaded, setLoaded] = useState<Loaded>({ library: null, error: null, isLoading: true });

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt loads anew
  useEffect(() => {
    // Each run of the effect has its own flag. The cleanup clears it, so a slow answer for the
    // previous bot cannot overwrite the listing of the current one.
    let isCurrent = true;
    const show = (next: Omit<Loaded, 'isLoading'>) =>
      isCurrent && setLoaded({ ...next, isLoading: false });
    setLoaded((now) => ({ ...now, isLoading: true }));
    getAllLibrary(api, botId || null).then(
      (library) => show({ library, error: null }),
      (failure) => show({ library: null, error: engineErrorText(failure) }),
    );
    return () => {
      isCurrent = false;
    };
  }, [api, botId, attempt]);

  return { ...loaded, retry: useCallback(() => setAttempt((last) => last + 1), []) };
}
