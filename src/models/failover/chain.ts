import type { ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances } from '../../engine/records/shareableInstances';
import type { ModelSelection } from '../../engine/records/types';
import { instanceFamily } from '../accounts';
import { instanceModelOptions } from '../instances';
import { selectionKey } from '../selection';

export const MOST_BACKUPS = 5;

/** Puts a backup at its place, or takes it out; the others close up. */
export function setBackup(
  chain: ModelSelection[],
  place: number,
  selection: ModelSelection | null,
): ModelSelection[] {
  const before = chain.slice(0, place);
  const after = chain.slice(place + 1);
  return [...before, ...(selection ? [selection] : []), ...after].slice(0, MOST_BACKUPS);
}

/** A new backup comes last; a full chain gives up its last one. */
export const addBackup = (chain: ModelSelection[], selection: ModelSelection) =>
  setBackup(chain, Math.min(chain.length, MOST_BACKUPS - 1), selection);

/** Another account of the user that offers the main model and is no backup yet. */
export function suggestTwin(
  instances: ProviderInstance[],
  main: ModelSelection | undefined,
  chain: ModelSelection[],
): { instance: ProviderInstance; selection: ModelSelection } | null {
  const ready = shareableInstances(instances);
  const own = ready.find(({ instanceId }) => instanceId === main?.instanceId);
  const family = own && instanceFamily(own);
  if (!main || !own || family === 'other') return null;
  const instance = ready.find(
    (one) =>
      one !== own &&
      instanceFamily(one) === family &&
      instanceModelOptions(one).some(({ id }) => id === main.model),
  );
  if (!instance) return null;
  const selection = { instanceId: instance.instanceId, model: main.model };
  const isBackup = chain.some((backup) => selectionKey(backup) === selectionKey(selection));
  return isBackup ? null : { instance, selection };
}
