import { useCallback, useEffect } from 'react';
import { getAllLibrary } from '../../engine/endpoints/library';
import { useAnswer } from '../kit/useAnswer';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';

/** The files of the selected bot, or of all bots. */
export function useListedFiles(botId: string, areAll: boolean) {
  const { engine, workspaceStore } = useWorkspace();
  const library = useStore(workspaceStore, (state) => state.library);
  const error = useStore(workspaceStore, (state) => state.libraryError);
  const load = useCallback(() => {
    if (botId) workspaceStore.loadLibrary(botId);
  }, [botId, workspaceStore]);
  useEffect(load, [load]);
  const all = useAnswer(areAll ? 'all' : '', async () =>
    areAll ? getAllLibrary(engine.api) : null,
  );
  if (!areAll) return { library, error, load };
  const loadAll = () => {
    // The size of the storage comes with it.
    load();
    all.reload();
  };
  return { library: all.answer, error: all.error, load: loadAll };
}
