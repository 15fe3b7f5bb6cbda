/*
 * Loads the named parts of the engine state on request and stores their values, or an error text,
 * per section. Both public actions go through `load`, which runs a reader and writes what it
 * returns. Requests are numbered across all sections, and each section remembers the newest one
 * that was answered, so that a slow older response can't replace newer values.
 */
import { getConnections } from '../../../engine/endpoints/connections';
import { getCodesToPassOn, getDevices } from '../../../engine/endpoints/devices';
import { getInstances } from '../../../engine/endpoints/providers';
import { getRoutines } from '../../../engine/endpoints/routines';
import { engineErrorText } from '../../../engine/errorTexts';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import type { InnerContext } from '../context';
import { applyRoutineFrame, type RoutineFrame } from '../live/applyRoutineFrame';
import { omitKey, put } from '../maps';
import type { EngineCore } from '../types';

export function createSectionActions(context: InnerContext) {
  const { api, core } = context;
  let lastRequest = 0;
  /** The newest request of each section whose response has arrived. */
  const lastAnswered = new Map<string, number>();

  /** A failure keeps the last loaded values and stores an error text for the section. */
  async function load(section: string, read: () => Promise<Partial<EngineCore>>): Promise<boolean> {
    // Taken before the request starts, so that the result goes to the store that was current then.
    const sessionCore = context.getSessionCore();
    const number = ++lastRequest;
    // Also records the request as answered, so it must run just once per response. If requests 1
    // and 2 are open and 2 answers first, 2 is stored and 1 is then outdated. If 1 answers first,
    // both are applied in turn. A failure counts as an answer too.
    const isOutdated = () => {
      if (number < (lastAnswered.get(section) ?? 0)) return true;
      lastAnswered.set(section, number);
      return false;
    };
    try {
      const values = await read();
      if (isOutdated()) return true;
      sessionCore.set((state) => ({
        ...values,
        sectionErrors: omitKey(state.sectionErrors, section),
        loadedSections: put(state.loadedSections, section, true),
      }));
      return true;
    } catch (error) {
      if (isOutdated()) return false;
      const text = engineErrorText(error);
      sessionCore.set((state) => ({ sectionErrors: put(state.sectionErrors, section, text) }));
      return false;
    }
  }

  /** Changes that the event stream reports during the request are newer than the response. */
  async function loadRoutines(): Promise<Partial<EngineCore>> {
    const changes: RoutineFrame[] = [];
    context.changesDuringRoutineLoads.add(changes);
    // The list is removed after a failure as well, or it would go on collecting changes.
    const loaded = await getRoutines(api).finally(() =>
      context.changesDuringRoutineLoads.delete(changes),
    );
    // Replays the collected changes in the order of their arrival on top of the response.
    return changes.reduce(applyRoutineFrame, loaded);
  }

  const readers = new Map<string, () => Promise<Partial<EngineCore>>>([
    ['routines', loadRoutines],
    ['instances', async () => ({ instances: await getInstances(api) })],
    ['devices', async () => ({ devices: await getDevices(api) })],
    ['codesToPassOn', async () => ({ codesToPassOn: await getCodesToPassOn(api) })],
    ['connections', async () => ({ connections: await getConnections(api) })],
  ]);

  return {
    async loadSection(section: string): Promise<void> {
      // A section without a reader loads no values, but is still marked as loaded and loses its
      // error.
      await load(section, readers.get(section) ?? (async () => ({})));
    },

    async refreshInstances(): Promise<ProviderInstance[] | null> {
      const isLoaded = await load('instances', async () => ({
        instances: await getInstances(api, true),
      }));
      // Reads the store instead of the response, so a newer answer that overtook this one is
      // returned.
      return isLoaded ? core.get().instances : null;
    },
  };
}
