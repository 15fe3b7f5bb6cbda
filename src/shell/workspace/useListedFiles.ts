import { useCallback, useEffect } from 'react';
import { getAllLibrary } from '../../engine/endpoints/library';
import { useQuery } from '../kit/useQuery';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';

/** Loads the files of the selected bot or of all bots. */
export function useListedFiles(botId: string, showsAllBots: boolean) {
  const { engine, workspaceStore } = useWorkspace();
  const library = useStore(workspaceStore, (state) => state.library);
  const error = useStore(workspaceStore, (state) => state.libraryError);
  const load = useCallback(async () => {
    if (botId) await workspaceStore.loadLibrary(botId);
  }, [botId, workspaceStore]);
  useEffect(() => void load(), [load]);
  const all = useQuery(showsAllBots ? 'all' : '', async () =>
    showsAllBots ? getAllLibrary(engine.api) : null,
  );
  if (!showsAllBots) return { library, error, isLoading: false, load };
  const loadAll = () => {
    // Also loads the files of the selected bot again, because that response contains the size of
    // the storage.
    all.reload();
    return load();
  };
  return { library: all.answer, error: all.error, isLoading: all.isLoading, load: loadAll };
}
