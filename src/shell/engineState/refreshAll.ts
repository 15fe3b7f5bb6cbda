import { whenFirstScreenStands } from '../../engine/loading/firstScreen';
import type { InnerContext } from './context';
import { readBotList } from './threads/botList';
import type { EngineActions, EngineCore } from './types';

const hasEmptyThread = ({ selection, threadsSeq70 }: EngineCore) =>
  selection !== null && threadsSeq70[selection.threadId]?.length === 0;

export function createRefreshAction(
  context: InnerContext,
  reconnectStream: () => void,
): Pick<EngineActions, 'refreshAll'> {
  const { core, actions } = context;
  return {
    async refreshAll() {
      if (core.get().authPhase === 'offline') return;
      const own = context.ownCore();
      own.set({ refreshing: true });
      const isListLoaded = await readBotList(context);
      const sections = ['routines', 'devices', 'connections'];
      // Messages can be read at once; an empty thread offers a model where there is none.
      if (hasEmptyThread(core.get())) await actions.loadSection('instances');
      else sections.push('instances');
      own.set({ loading: false });
      await whenFirstScreenStands();
      await Promise.all([...sections.map(actions.loadSection), actions.refreshSurfaceStatus()]);
      own.set({ refreshing: false });
      if (isListLoaded && core.get().livePhase !== 'open') reconnectStream();
    },
  };
}
