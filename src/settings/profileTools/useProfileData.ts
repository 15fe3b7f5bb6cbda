/*
 * Loads the profile data into the workspace store on mount. Callers get the error, the loading
 * flag and `load`, and read the data itself from the store.
 */
import { useCallback, useEffect, useState } from 'react';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Reloads the profile data when a view opens. The previous data stays visible meanwhile. */
export function useProfileData() {
  const { workspaceStore } = useWorkspace();
  const error = useStore(workspaceStore, (state) => state.profileError);
  // Starts as true, because the effect begins the load only after the first render.
  const [isLoading, setIsLoading] = useState(true);
  // Must keep its identity between renders. Otherwise the effect would run again after each state
  // change and load endlessly.
  const load = useCallback(async () => {
    setIsLoading(true);
    await workspaceStore.loadProfileData();
    setIsLoading(false);
  }, [workspaceStore]);
  useEffect(() => {
    void load();
  }, [load]);
  return { error, isLoading, load };
}

export type ProfileData = ReturnType<typeof useProfileData>;
