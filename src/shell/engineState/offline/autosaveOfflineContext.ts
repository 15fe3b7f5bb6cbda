import type { InnerContext } from '../context';
import { watch } from '../watch';
import { buildOfflineContext, saveOfflineContext } from './offlineContext';

/** Saves on the device what the workspace needs to open without its engine. */
export function autosaveOfflineContext({ core, environment, now }: InnerContext): () => void {
  const save = () => {
    const { authPhase, allBots, selection } = core.get();
    if (authPhase !== 'connected') return;
    saveOfflineContext(buildOfflineContext(allBots, selection, now()), environment.device);
  };
  save();
  return watch(core, ['authPhase', 'allBots', 'selection'], save);
}
