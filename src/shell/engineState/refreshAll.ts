import { waitForFirstScreen } from '../../engine/loading/firstScreen';
import type { InnerContext } from './context';
import { loadBotList } from './threads/botList';
import type { EngineCore } from './types';

const hasEmptyThread = ({ selection, threadsSeq70 }: EngineCore) =>
  selection !== null && threadsSeq70[selection.threadId]?.length === 0;

export function createRefreshAction(context: InnerContext, reconnectStream: () => void) {
  const { core, actions } = context;
  return {
    async refreshAll(): Promise<void> {
      if (core.get().authPhase === 'offline') return;
      const sessionCore = context.getSessionCore();
      sessionCore.set({ refreshing: true });
      const isListLoaded = await loadBotList(context);
      const sections = ['routines', 'devices', 'connections'];
      // An empty thread offers to connect a model if there is none, so it waits for the model
      // accounts. A thread with messages can be read without them.
      if (hasEmptyThread(core.get())) await actions.loadSection('instances');
      else sections.push('instances');
      sessionCore.set({ loading: false });
      await waitForFirstScreen();
      await Promise.all([...sections.map(actions.loadSection), actions.refreshSurfaceStatus()]);
      sessionCore.set({ refreshing: false });
      if (isListLoaded && core.get().livePhase !== 'open') reconnectStream();
    },
  };
}
