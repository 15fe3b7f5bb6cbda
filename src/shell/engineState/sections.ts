/*
 * Loads named parts of the engine state over the API and stores either their values or an error
 * text. Each section read goes through `load`, which reports success as a boolean. A full refresh
 * reads the bot list first, waits for the first screen, reads the sections in parallel, and then
 * asks for a new stream if the live connection is not open.
 */
import { describeError } from '../../engine/describeError';
import { whenFirstScreenStands } from '../../engine/loading/firstScreen';
import { readBotList } from './botList';
import type { InnerContext } from './context';
import { put, without } from './maps';
import type { EngineActions, EngineCore } from './types';

type SectionActions = Pick<EngineActions, 'loadSection' | 'refreshInstances' | 'refreshAll'>;

/**
 * A thread whose messages have not been read yet gives undefined here, which does not count as
 * empty.
 */
const hasEmptyThread = ({ selection, threadsSeq70 }: EngineCore) =>
  selection !== null && threadsSeq70[selection.threadId]?.length === 0;

export function createSectionActions(
  context: InnerContext,
  reconnectStream: () => void,
): SectionActions {
  const { api, core } = context;

  /** A failure keeps the last good values and says what went wrong beside them. */
  async function load(section: string, read: () => Promise<Partial<EngineCore>>): Promise<boolean> {
    // Taken before the await, so both outcomes are written through the handle obtained when the
    // load began.
    const own = context.ownCore();
    try {
      const values = await read();
      own.set((state) => ({ ...values, sectionErrors: without(state.sectionErrors, section) }));
      return true;
    } catch (error) {
      const text = await describeError(error);
      own.set((state) => ({ sectionErrors: put(state.sectionErrors, section, text) }));
      return false;
    }
  }

  const readers = new Map<string, () => Promise<Partial<EngineCore>>>([
    ['routines', () => api.getRoutines()],
    ['instances', async () => ({ instances: await api.getInstances() })],
    ['devices', async () => ({ devices: await api.getDevices() })],
    ['connections', async () => ({ connections: await api.getConnections() })],
  ]);

  const actions: SectionActions = {
    async loadSection(section) {
      // An unknown name reads as an empty object: only its error entry is cleared, and no value
      // changes.
      await load(section, readers.get(section) ?? (async () => ({})));
    },

    async refreshInstances() {
      const isLoaded = await load('instances', async () => ({
        instances: await api.getInstances(true),
      }));
      // Null marks a failed read, even though the last good list is still in the core.
      return isLoaded ? core.get().instances : null;
    },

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
      // A section that fails does not reject the group, because `load` turns its error into state.
      await Promise.all([
        ...sections.map(actions.loadSection),
        context.actions.refreshSurfaceStatus(),
      ]);
      own.set({ refreshing: false });
      if (isListLoaded && core.get().livePhase !== 'open') reconnectStream();
    },
  };

  return actions;
}
