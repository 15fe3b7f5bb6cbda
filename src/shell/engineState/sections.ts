import { mergeHostInfo, setHostInfo } from '../../engine/computersOverview';
import { engineErrorText } from '../../engine/errorTexts';
import type { EngineConfig } from '../../engine/records/providerTypes';
import type { ComputerRow } from '../../engine/records/types';
import { refreshCore } from './botList';
import type { InnerContext } from './context';
import { put, without } from './maps';
import type { EngineActions, EngineCore, SurfaceStatus } from './types';

const errorOf = (result: PromiseSettledResult<unknown>) =>
  result.status === 'rejected' ? engineErrorText(result.reason) : null;

export function buildSurfaceStatus(
  config: PromiseSettledResult<EngineConfig>,
  computers: PromiseSettledResult<{ rows: ComputerRow[] }>,
  now: number,
): SurfaceStatus {
  const known = config.status === 'fulfilled' ? config.value : null;
  const browser = known?.browserEngine;
  return {
    browserReady:
      known !== null &&
      known.features?.browser !== false &&
      browser?.kind === 'engine' &&
      !browser.noChrome,
    ...(browser?.version && { browserVersion: browser.version }),
    computers: computers.status === 'fulfilled' ? computers.value.rows : [],
    checkedAt: now,
    config: known,
    configError: errorOf(config),
    computersError: errorOf(computers),
  };
}

type SectionActions = Pick<
  EngineActions,
  'loadSection' | 'refreshInstances' | 'refreshSurfaceStatus' | 'refreshAll'
>;

export function createSectionActions(
  context: InnerContext,
  reconnectStream: () => void,
): SectionActions {
  const { api, core } = context;

  /** A failure keeps the last good values and says what went wrong beside them. */
  async function load(section: string, read: () => Promise<Partial<EngineCore>>): Promise<boolean> {
    const own = context.ownCore();
    try {
      const values = await read();
      own.set((state) => ({ ...values, sectionErrors: without(state.sectionErrors, section) }));
      return true;
    } catch (error) {
      const text = engineErrorText(error);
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
      await load(section, readers.get(section) ?? (async () => ({})));
    },

    async refreshInstances() {
      const isLoaded = await load('instances', async () => ({
        instances: await api.getInstances(true),
      }));
      return isLoaded ? core.get().instances : null;
    },

    async refreshSurfaceStatus() {
      const own = context.ownCore();
      const [config, computers, overview] = await Promise.allSettled([
        api.getConfig(),
        api.getComputerRows(),
        context.outside.readComputersOverview(),
      ]);
      if (config.status === 'fulfilled') {
        const host = overview.status === 'fulfilled' ? overview.value.host : {};
        config.value = mergeHostInfo(config.value, host);
        setHostInfo(config.value);
      }
      own.set({ surfaceStatus: buildSurfaceStatus(config, computers, context.now()) });
      return config.status === 'fulfilled' && computers.status === 'fulfilled';
    },

    async refreshAll() {
      if (core.get().authPhase === 'offline') return;
      const own = context.ownCore();
      own.set({ refreshing: true });
      const rest = [
        actions.loadSection('devices'),
        actions.loadSection('connections'),
        actions.refreshSurfaceStatus(),
      ];
      // The conversation waits for these alone; a computer may take its time to answer.
      const [isCoreLoaded] = await Promise.all([
        refreshCore(context),
        actions.loadSection('instances'),
      ]);
      own.set({ loading: false });
      await Promise.all(rest);
      own.set({ refreshing: false });
      if (isCoreLoaded && core.get().livePhase !== 'open') reconnectStream();
    },
  };

  return actions;
}
