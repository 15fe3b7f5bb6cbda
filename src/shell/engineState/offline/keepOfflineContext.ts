import type { InnerContext } from '../context';
import { watch } from '../watch';
import { buildOfflineContext, saveOfflineContext } from './offlineContext';

/** Keeps on the device what the workspace needs to open without its engine. */
export function keepOfflineContext({ core, outside, now }: InnerContext): () => void {
  const save = () => {
    const { authPhase, allBots, selection } = core.get();
    if (authPhase !== 'connected') return;
    saveOfflineContext(buildOfflineContext(allBots, selection, now()), outside.device);
  };
  save();
  return watch(core, ['authPhase', 'allBots', 'selection'], save);
}
