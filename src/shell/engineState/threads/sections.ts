/*
 * Loads parts of the engine state by section name and keeps an error text for each section that
 * failed. `loadSection` picks a reader from a map, while `refreshInstances` passes its own; both
 * hand it to `load`, which writes the outcome to the store and turns a failure into `false`
 * instead of throwing.
 */
import { getConnections } from '../../../engine/endpoints/connections';
import { getCodesToPassOn, getDevices } from '../../../engine/endpoints/devices';
import { getInstances } from '../../../engine/endpoints/providers';
import { getRoutines } from '../../../engine/endpoints/routines';
import { engineErrorText } from '../../../engine/errorTexts';
import type { InnerContext } from '../context';
import { put, without } from '../maps';
import type { EngineActions, EngineCore } from '../types';

export function createSectionActions(
  context: InnerContext,
): Pick<EngineActions, 'loadSection' | 'refreshInstances'> {
  const { api, core } = context;

  /** A failure keeps the last good values and says what went wrong beside them. */
  async function load(section: string, read: () => Promise<Partial<EngineCore>>): Promise<boolean> {
    // Fetched before the request, so that success and failure both write to the store that was
    // current at the start.
    const own = context.ownCore();
    try {
      const values = await read();
      // Values and error change in one update, so no state shows new values beside the old error.
      own.set((state) => ({ ...values, sectionErrors: without(state.sectionErrors, section) }));
      return true;
    } catch (error) {
      const text = engineErrorText(error);
      own.set((state) => ({ sectionErrors: put(state.sectionErrors, section, text) }));
      return false;
    }
  }

  const readers = new Map<string, () => Promise<Partial<EngineCore>>>([
    ['routines', () => getRoutines(api)],
    ['instances', async () => ({ instances: await getInstances(api) })],
    ['devices', async () => ({ devices: await getDevices(api) })],
    ['codesToPassOn', async () => ({ codesToPassOn: await getCodesToPassOn(api) })],
    ['connections', async () => ({ connections: await getConnections(api) })],
  ]);

  return {
    async loadSection(section) {
      // An unknown section name resolves to no values: nothing is requested, and only its error
      // entry is cleared.
      await load(section, readers.get(section) ?? (async () => ({})));
    },

    async refreshInstances() {
      const isLoaded = await load('instances', async () => ({
        instances: await getInstances(api, true),
      }));
      // Null tells the caller that the refresh failed, although older instances may still be in
      // the store.
      return isLoaded ? core.get().instances : null;
    },
  };
}
